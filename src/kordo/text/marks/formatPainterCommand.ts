/*
 * Loads the format painter with the style at the start of the selection, or ends it. The marks of
 * a character and a line height other than the default travel to the plugin's state as a
 * transaction's meta, so the document stays as it is. Before that the host is asked for fonts in
 * those marks that the store doesn't know, and afterwards the editor takes the focus.
 */
import type { Mark, Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { getLogger } from '../../../common/log/loggers';
import type { CommandModule } from '../../base/commands/commandModule';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { HostNotifier } from '../../base/host/hostNotifier';
import { editorStore } from '../../base/store/editorStore';
import { defaultLineHeight } from '../paragraphs/lineHeightCommand';
import { cancelFormatPainter } from './formatPainterPlugin';

/** The marks of the first character from `from` on that isn't blank; nothing when none follows. */
function marksOfText(doc: Node, from: number): readonly Mark[] | undefined {
  let at: number | undefined;
  doc.nodesBetween(from, doc.content.size, (node, pos) => {
    // The walk can't be broken off, so after a find it merely stays out of the nodes that follow.
    if (at !== undefined || !node.isText) return at === undefined;
    const start = Math.max(from - pos, 0);
    const offset = node.text?.slice(start).search(/\S/) ?? -1;
    // With `from` at 7 and the text 'ab  cd' at 5, `start` is 2 and the search finds 2, so `at` is
    // 9, right before the c.
    if (offset >= 0) at = pos + start + offset;
    return false;
  });
  return at === undefined ? undefined : (doc.resolve(at).marksAcross(doc.resolve(at + 1)) ?? []);
}

const familiesOf = (fontname: string) => fontname.split(',').map(name => name.replace(/["']/g, '').trim());

/** The host answers with the files of fonts that the page hasn't seen yet. */
function askForFonts(marks: readonly Mark[]): void {
  const known = editorStore.getState().client.fonts.recentlyUsed;
  for (const { attrs } of marks) {
    if (!attrs.fontname) continue;
    const families = familiesOf(attrs.fontname);
    // Only the first family decides: for `'A', B` both are asked for unless A is known.
    if (known.some(({ fontGuid }) => fontGuid === families[0])) continue;
    HostNotifier.send('getFontsInfo', { fonts: families.map(fontGuid => ({ fontGuid })) });
  }
}

export const formatPainterCommand: CommandModule = {
  execCommand({ value, state, dispatch, view }) {
    const { selection, doc, tr } = state;
    if (!dispatch) return false;
    if (value === 'cancelformatpainter') return cancelFormatPainter({ state, dispatch });
    if (selection.empty) return false;
    // A selection of another kind, such as a node, gives no marks but can still pass on its line
    // height.
    const storedMark = selection instanceof TextSelection ? marksOfText(doc, selection.from) : [];
    if (!storedMark) return false;
    const height = editorStore.getState().selectMenu.currentPosStyles.value.lineheight;
    const cmd = Number(height) === Number(defaultLineHeight) ? [] : [{ cmd: 'lineheight', value: height }];
    askForFonts(storedMark);
    dispatch(tr.setMeta(pluginKeys.formatPainter, { formatPainterType: value, storedMark, cmd }));
    try {
      view.focus();
    } catch (error) {
      getLogger('formatpainter').error('execCommand: 聚焦失败', error);
    }
    return true;
  },
};
