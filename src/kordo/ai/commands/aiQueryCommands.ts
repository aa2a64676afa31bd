import { TextSelection } from 'prosemirror-state';
import type { CommandModule } from '../../base/commands/commandModule';
import { WriteMode } from '../../base/utils/WriteMode';
import {
  contextLimit,
  getContextBefore,
  getSelectionText,
  getTextBeforeWithTitle,
} from '../context/aiContextHelpers';
import { aiConfig, scenarioOf } from '../context/scenarios';
import { isAIEnabled } from './isAIEnabled';
import { offerAI } from './offerAI';

/** Which of its menus the host is to show. */
export const aiMenuCommand: CommandModule = {
  queryCommandValue({ state, dispatch, view }) {
    if (!isAIEnabled()) return false;
    offerAI(state, dispatch, view);
    const { selection } = view.state;
    if (selection instanceof TextSelection && !selection.empty) return 'aiSelectedContentMenu';
    return getContextBefore(selection.from) ? 'aiHasContentMenu' : 'aiNoContentMenu';
  },
};

/** What a request of the host's own would send of the note. */
export const aiRequestParamsCommand: CommandModule<{ scenarioName?: string }> = {
  queryCommandValue({ value, state: { selection } }) {
    if (!isAIEnabled()) return false;
    const type = scenarioOf(value?.scenarioName || aiConfig().defaultScenarioName)?.type;
    const hasText = selection instanceof TextSelection && !selection.empty;
    if (type === WriteMode.Create)
      return hasText ? { context: getSelectionText().slice(0, contextLimit) } : {};
    const isRewrite = type === WriteMode.Rewrite;
    if (hasText) return { input: getSelectionText(undefined, !isRewrite) };
    return { input: isRewrite ? getTextBeforeWithTitle(selection.to) : getContextBefore(selection.to) };
  },
};
