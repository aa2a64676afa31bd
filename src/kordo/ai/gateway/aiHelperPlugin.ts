import { Plugin, PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { hideAIPopover, updateAIPopoverAlert } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { AIWriter } from './AIWriter';
import { claimReshapedBlocks } from './claimReshapedBlocks';
import { releaseSplitBlocks } from './releaseSplitBlocks';
import './viewAIHelper';

function closePopover({ AIHelper }: EditorView): void {
  if (!editorStore.getState().aiPopover.show) return;
  dispatchToStore(hideAIPopover());
  AIHelper?.stop(true, false);
}

/** Gives the view its assistant, and takes it off a note that is closed. */
export function aiHelperPlugin(): Plugin {
  let editor: EditorView | undefined;
  return new Plugin({
    key: new PluginKey('AI'),
    view(view) {
      editor = view;
      view.AIHelper ??= new AIWriter(view);
      const header = document.querySelector('vq-noteheader');
      // The title has the focus now. An answer isn't thrown away without a question.
      const close = () => {
        if (editorStore.getState().aiPopover.aiWriteRecordList.length)
          dispatchToStore(updateAIPopoverAlert(true));
        else closePopover(view);
      };
      header?.addEventListener('click', close);
      return {
        /** The panel goes along with the line that it stands at. */
        update({ AIHelper, state }, before) {
          if (state.doc !== before.doc) AIHelper?.trigger('noteChange');
        },
        destroy() {
          closePopover(view);
          // The rest of an answer must not go into the next note.
          view.AIHelper?.stop(false, false);
          header?.removeEventListener('click', close);
        },
      };
    },
    appendTransaction: (...change) =>
      (editor?.AIHelper?.hasWritten && claimReshapedBlocks(...change)) || releaseSplitBlocks(...change),
    props: {
      onContentLoaded({ AIHelper }): undefined {
        if (!AIHelper || (platform.getIsMobile() && !platform.getIsIPad())) return;
        void AIHelper.getUserCounter();
        void AIHelper.getUserHistory();
        void AIHelper.getUserPreset();
        void AIHelper.getUserScenarioMenu();
      },
    },
  });
}
