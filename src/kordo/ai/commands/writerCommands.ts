import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { HostNotifier } from '../../base/host/hostNotifier';
import '../gateway/viewAIHelper';

/** Whether the host lets the page ask the assistant. */
export const aiRequestCommand: CommandModule = {
  queryCommandValue: () => editorConfig.getConfig().artificialIntelligence.clientEnabled,
  queryCommandEnabled: () => editorConfig.getConfig().artificialIntelligence.clientEnabled,
};

export const aiStopCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    const writer = view.AIHelper;
    if (!dispatch || !writer) return true;
    void writer.setUserCancelCount();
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
    void writer.getUserHistory();
    void writer.getUserPreset();
    void writer.getUserScenarioMenu();
    return true;
  },
};
