import { isHistoryTransaction } from 'prosemirror-history';
import { type EditorState, Plugin, PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { showsShared } from '../../base/editor/sharedMetas';
import { hideAIPopover, updateAIPopoverAlert } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { claimReshapedBlocks } from '../growing/claimReshapedBlocks';
import { releaseSplitBlocks } from '../growing/releaseSplitBlocks';
import { calledAIHelper, switchOnAIHelper } from './viewAIHelper';

function closePopover(view: EditorView): void {
  if (!editorStore.getState().aiPopover.show) return;
  dispatchToStore(hideAIPopover());
  calledAIHelper(view)?.stop(true, false);
}

/** Gives the view its assistant, and takes it off a note that is closed. */
export function aiHelperPlugin(): Plugin {
  let editor: EditorView | undefined;
  const plugin: Plugin = new Plugin({
    key: new PluginKey('AI'),
    view(view) {
      editor = view;
      if (!('AIHelper' in view)) switchOnAIHelper(view);
      const header = document.querySelector('vq-noteheader');
      // The title has the focus now. An answer isn't thrown away without a question.
      const close = () => {
        if (editorStore.getState().aiPopover.aiWriteRecordList.length)
          dispatchToStore(updateAIPopoverAlert(true));
        else closePopover(view);
      };
      header?.addEventListener('click', close);
      let shown = view.state;
      /** A note that becomes a shared one gets more plugins, and is the same. */
      const goesOn = ({ doc, plugins }: EditorState) =>
        view.state !== shown && doc === shown.doc && plugins.includes(plugin);
      return {
        /** The panel goes along with the line that it stands at. */
        update({ state }, before) {
          shown = state;
          if (state.doc !== before.doc) calledAIHelper(view)?.trigger('noteChange');
        },
        destroy() {
          header?.removeEventListener('click', close);
          if (goesOn(view.state)) return;
          closePopover(view);
          // The rest of an answer must not go into the next note.
          calledAIHelper(view)?.stop(false, false);
        },
      };
    },
    appendTransaction(...change) {
      const writer = calledAIHelper(editor);
      // What is taken back has the ids that it had.
      if (change[0].some(tr => isHistoryTransaction(tr) && !showsShared(tr)))
        return writer?.takeRest(...change);
      return (writer?.hasWritten && claimReshapedBlocks(...change)) || releaseSplitBlocks(...change);
    },
    props: {
      onUndo: view => !!calledAIHelper(view)?.withdraw(),
      onContentLoaded(view): undefined {
        if (platform.getIsMobile() && !platform.getIsIPad()) return;
        if (!('AIHelper' in view)) return;
        void import('./AIGatewayClient').then(({ AIGatewayClient }) => {
          const gateway = new AIGatewayClient(view);
          void gateway.getUserCounter();
          void gateway.getUserHistory();
          void gateway.getUserPreset();
          void gateway.getUserScenarioMenu();
        });
      },
    },
  });
  return plugin;
}
