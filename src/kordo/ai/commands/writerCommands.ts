/*
 * Connects the editor's command interface to the AIHelper that a view carries: an answer is
 * started and written into the note, stopped, read back as records, or the user's settings are
 * fetched again. Without a dispatch function the executing commands answer true or false and
 * change nothing. The state lives in the helper, so a view without one gets a refusal, empty
 * defaults or no effect.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { HostNotifier } from '../../base/host/hostNotifier';
import type { AIRequestInfo } from '../answer/answerTypes';
import { isPanelInUse } from '../context/aiContext';
import { aiConfig } from '../context/scenarios';
import { makeRoom, tellHost } from './aiContinueCommand';
import { isAIEnabled } from './isAIEnabled';
import '../gateway/viewAIHelper';

/** Asks what a page was opened for, and types the answer into its note. As a question: whether the host lets it ask. */
export const aiRequestCommand: CommandModule<AIRequestInfo> = {
  execCommand({ value, dispatch, view }) {
    const writer = view.AIHelper;
    if (!value || !writer || writer.eventSource || isPanelInUse() || !view.editable) return false;
    if (!dispatch) return true;
    // Comes after the question form has returned, so asking whether the command can run never
    // reaches this check.
    if (!isAIEnabled()) return false;
    makeRoom(view);
    tellHost(writer);
    const { scenarioName = aiConfig().defaultScenarioName, description, meta } = value;
    // A question of its own: the host takes over what answers it, and no earlier answer.
    writer.request({ scenarioName, description, meta, writeToView: true, clearPrevText: true });
    return true;
  },
  queryCommandValue: () => editorConfig.getConfig().artificialIntelligence.clientEnabled,
  queryCommandEnabled: () => editorConfig.getConfig().artificialIntelligence.clientEnabled,
};

export const aiStopCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    const writer = view.AIHelper;
    if (!dispatch || !writer) return true;
    void writer.setUserCancelCount();
    // Taken before stop, so that the host hears which request ended even if stopping changes the
    // helper's requestId.
    const { requestId } = writer;
    writer.stop(false, false);
    HostNotifier.send('aiStatusChange', { status: 'stop', requestId });
    return true;
  },
};

export const aiWriteResultCommand: CommandModule = {
  queryCommandValue({ view }) {
    const writer = view.AIHelper;
    return { blockList: writer?.aiWriteRecordList ?? [], prevRequestInfo: writer?.prevRequestInfo ?? null };
  },
};

export const aiRefreshCustomConfigCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    const writer = view.AIHelper;
    if (!dispatch || !writer) return true;
    // None of the three is awaited: true means that loading has begun, not that the data is there.
    void writer.getUserHistory();
    void writer.getUserPreset();
    void writer.getUserScenarioMenu();
    return true;
  },
};
