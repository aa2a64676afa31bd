/*
 * Opens the folded blocks with a transaction, then switches the editor inactive and sets the page
 * around it through commands and the store. The diff flag outlasts the call: it is taken back when
 * the current note's life ends.
 */
import { applyFoldedBlocks, FoldState } from '../../base/blocks/foldedBlocks';
import type { CommandModule } from '../../base/commands/commandModule';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/editor/pageCommands';
import { showPageLayers } from '../../base/page/pageLayers';
import { setDiffModeState, setNavbarState } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';

/** Shows the note for comparison: all of it, with nothing that could change it. */
export const diffModeCommand: CommandModule = {
  execCommand({ state: { tr }, dispatch }) {
    // Without dispatch the caller only asks whether the command can run, so nothing may change
    // yet.
    if (!dispatch) return true;
    dispatch(applyFoldedBlocks(tr, undefined, FoldState.Open));
    pageCommands().execCommand('active', false);
    dispatchToStore(setNavbarState(true));
    dispatchToStore(setDiffModeState({ enabled: true }));
    showPageLayers(false);
    noteLives.current.onEnd(() => dispatchToStore(setDiffModeState({ enabled: false })));
    return true;
  },
};
