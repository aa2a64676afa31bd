/*
 * Keeps marks off date chips, closes the date popover when a key is pressed, and supplies the node
 * view that draws a chip. The plugin does the first by adding steps to a transaction before it is
 * applied.
 */
import { isHistoryTransaction } from 'prosemirror-history';
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { AddMarkStep } from 'prosemirror-transform';
import type { NodeViewConstructor } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { hideDateTimePopover } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { BaseNodeView } from '../../base/views/BaseNodeView';
import { lateComponent } from '../../base/views/lateComponent';
import './dates.css';

const DateChip = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './DateChip')).DateChip,
);

const log = getLogger('dates');

/** Formats go on the text around a chip, never on the chip. */
function unmarkChips(tr: Transaction): void {
  // Loops over a copy, because `removeMark` appends steps to the same transaction.
  for (const step of [...tr.steps]) {
    if (!(step instanceof AddMarkStep)) continue;
    // The step's end was counted in the document of its time. If later steps shortened that to 30,
    // an end of 40 is cut to 30.
    tr.doc.nodesBetween(step.from, Math.min(step.to, tr.doc.content.size), (node, pos) => {
      if (node.type.name === 'date' && node.marks.length) tr.removeMark(pos, pos + node.nodeSize);
    });
  }
}

export function dateChipPlugin(): Plugin {
  let lastKey = Number.NEGATIVE_INFINITY;
  return new Plugin({
    key: new PluginKey('date'),
    // Used to amend the transaction, not to refuse it: even after an error it goes through.
    filterTransaction(tr) {
      try {
        // Undo brings back what a stored chip had.
        if (!isHistoryTransaction(tr) && tr.steps.some(step => step instanceof AddMarkStep)) unmarkChips(tr);
      } catch (error) {
        log.error('filterTransaction: 处理日期标记失败', error);
      }
      return true;
    },
    props: {
      handleKeyDown(_view, { timeStamp }) {
        // Skipped keys don't move `lastKey`: of keys at 5000, 5600 and 6100 the first and third
        // count.
        if (timeStamp - lastKey < 1000) return false;
        lastKey = timeStamp;
        if (editorStore.getState().datetimePopover.show) dispatchToStore(hideDateTimePopover());
        return false;
      },
    },
  });
}

export const dateNodeView: NodeViewConstructor = (node, view, getPos, decorations) =>
  new BaseNodeView({ node, view, getPos, decorations, component: DateChip, options: { inline: true } });
