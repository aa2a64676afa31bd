/*
 * Lets the host change the assistant's configuration and read it back. Both commands merge what
 * they are given into the one object that `aiConfig()` returns, so a field that is not named keeps
 * its value. The second also brings the view in line with the merged result: it switches the
 * helper on or off and renews the placeholder.
 */
import { parseJson } from '../../../common/text/parseJson';
import type { CommandModule } from '../../base/commands/commandModule';
import { hideAIPopover, setPlaceholderState } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { aiConfig } from '../context/scenarios';
import { switchOffAIHelper, switchOnAIHelper } from '../gateway/viewAIHelper';

export const aiClientEnableCommand: CommandModule = {
  execCommand({ value, dispatch }) {
    if (dispatch) Object.assign(aiConfig(), value);
    return true;
  },
  queryCommandValue: () => aiConfig().clientEnabled,
};

/**
 * Undefined stands for input to refuse: text that fails to parse, or a value such as 5. A missing
 * value counts as {} and merges nothing.
 */
function fieldsOf(value: unknown): object | undefined {
  try {
    const fields = typeof value === 'string' ? parseJson(value) : (value ?? {});
    return typeof fields === 'object' && fields !== null ? fields : undefined;
  } catch {
    return;
  }
}

export const aiConfigCommand: CommandModule = {
  execCommand({ value, dispatch, view }) {
    const fields = fieldsOf(value);
    if (!fields) return false;
    if (!dispatch) return true;
    Object.assign(aiConfig(), fields);
    if (!aiConfig().helpMeWriteEnabled) {
      if (editorStore.getState().aiPopover.show) dispatchToStore(hideAIPopover());
      switchOffAIHelper(view);
    } else if (!('AIHelper' in view)) {
      // Only a view without a helper gets one, so sending the configuration again leaves the
      // present writer in place.
      switchOnAIHelper(view);
      void view.AIHelper?.getUserCounter();
    }
    // What an empty note offers depends on the configuration.
    const { placeholder } = editorStore.getState();
    dispatchToStore(setPlaceholderState({ ...placeholder, renderMark: Date.now() }));
    return true;
  },
  queryCommandValue: () => aiConfig(),
};
