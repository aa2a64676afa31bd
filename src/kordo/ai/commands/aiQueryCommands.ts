/*
 * Answers two questions of the host: which menu fits the selection, and what text of the note a
 * request would send. One wrapper serves both, so a command call and a query for the value get the
 * same answer. Asking for the menu also offers the assistant, which can widen the selection first.
 */
import { TextSelection } from 'prosemirror-state';
import { cutTo } from '../../../common/text/cutTo';
import type { CommandCall, CommandModule } from '../../base/commands/commandModule';
import { WriteMode } from '../../base/config/AIConfig';
import {
  contextLimit,
  getContextBefore,
  getSelectionText,
  getTextBeforeWithTitle,
} from '../context/aiContext';
import { aiConfig, scenarioOf } from '../context/scenarios';
import { isAIEnabled } from './isAIEnabled';
import { offerAI } from './offerAI';

/** Hosts ask these through `execCommand` and as values. */
const question = <Value>(answer: (call: CommandCall<Value>) => unknown): CommandModule<Value> => {
  // Without `dispatch` the switch is not consulted, because `isAIEnabled` can send the host a
  // message.
  const ask = (call: CommandCall<Value>) => (!call.dispatch || isAIEnabled()) && answer(call);
  return { execCommand: ask, queryCommandValue: ask };
};

/** Which of its menus the host is to show. */
export const aiMenuCommand = question(({ state, dispatch, view }) => {
  // This may select the whole line, so the selection is read afterwards from the view; `state` is
  // still the one from before.
  offerAI(state, dispatch, view);
  const { selection } = view.state;
  if (selection instanceof TextSelection && !selection.empty) return 'aiSelectedContentMenu';
  return getContextBefore(selection.from) ? 'aiHasContentMenu' : 'aiNoContentMenu';
});

/** What a request of the host's own would send of the note. */
export const aiRequestParamsCommand = question<{ scenarioName?: string }>(
  ({ value, state: { selection } }) => {
    const type = scenarioOf(value?.scenarioName || aiConfig().defaultScenarioName)?.type;
    const hasText = selection instanceof TextSelection && !selection.empty;
    // Selected text is only background when something new is to be created, so it goes out as
    // `context`, cut to the limit, and not as `input`.
    if (type === WriteMode.Create) return hasText ? { context: cutTo(getSelectionText(), contextLimit) } : {};
    const isRewrite = type === WriteMode.Rewrite;
    if (hasText) return { input: getSelectionText(undefined, !isRewrite) };
    return { input: isRewrite ? getTextBeforeWithTitle(selection.to) : getContextBefore(selection.to) };
  },
);
