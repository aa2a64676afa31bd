import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { applyFoldedBlocks, FoldState, foldedBlockIds } from '../../base/blocks/foldedBlocks';
import type { CommandModule } from '../../base/commands/commandModule';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/editor/pageCommands';
import { asUpkeep } from '../../base/editor/sharedMetas';
import { pageLayers, showPageLayers } from '../../base/page/pageLayers';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { VisibilityObserver } from '../../base/views/VisibilityObserver';

/** The blocks that print mode has opened, to be folded again when it ends. */
let opened: string[] = [];

// The next note is shown as any other.
noteLives.onEveryEnd(() => {
  opened = [];
  document.body.classList.remove('printMode');
  showPageLayers(true);
  VisibilityObserver.stopShowingAll();
});

// The browser's own print command asks for no mode, and paper is white.
addEventListener('beforeprint', () => {
  if (!noteLives.current.stands || document.body.classList.contains('printMode')) return;
  const isDark = document.documentElement.dataset.theme === 'dark';
  const print = (isOn: boolean) => {
    if (isDark) pageCommands().execCommand('darkmode', !isOn);
    pageCommands().execCommand('printmode', isOn);
  };
  print(true);
  addEventListener('afterprint', () => print(false), { once: true });
});

function setPrintMode(tr: Transaction, doc: Node, printMode: boolean): void {
  doc.forEach((node, pos) => {
    const { attrs } = tr.doc.nodeAt(pos) ?? node;
    if ('printMode' in attrs && attrs.printMode !== printMode)
      tr.step(new SetAttrsStep(pos, { ...attrs, printMode }));
  });
}

/** The note as it is printed: nothing folded, no panels, tables and code as wide as the page. */
export const printModeCommand: CommandModule = {
  execCommand({ value, state, dispatch }) {
    if (!dispatch) return true;
    const isOn = value === true || value === 'true';
    const { tr, doc } = state;
    document.body.classList.toggle('printMode', isOn);
    showPageLayers(!isOn);
    if (isOn) opened = [...new Set([...opened, ...foldedBlockIds(state)])];
    applyFoldedBlocks(tr, opened, isOn ? FoldState.Open : FoldState.Close);
    if (!isOn) opened = [];
    setPrintMode(tr, doc, isOn);
    // How the note is shown is no change of it, and nothing to undo.
    dispatch(asUpkeep(tr));
    if (isOn) VisibilityObserver.showAll();
    else VisibilityObserver.stopShowingAll();
    return true;
  },
  queryCommandValue: () => pageLayers()[0]?.style.display === 'none',
};
