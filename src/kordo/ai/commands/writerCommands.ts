import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { HostNotifier } from '../../base/host/hostNotifier';

/** What the commands use of the AI writer that hangs on the view. */
interface AIHelper {
  requestId?: string | null;
  aiWriteRecordList: unknown[];
  prevRequestInfo: unknown;
  /** Tells the gateway, while an answer is on its way, that it isn't wanted any more. */
  setUserCancelCount(): unknown;
  stop(clearRecords?: boolean, focus?: boolean): void;
  getUserHistory(): unknown;
  getUserPreset(): unknown;
  getUserScenarioMenu(): unknown;
}

const writerOf = (view: EditorView) => (view as EditorView & { AIHelper?: AIHelper }).AIHelper;

/** Whether the host lets the page ask the assistant. */
export const aiRequestCommand: CommandModule = {
  queryCommandValue: () => editorConfig.getConfig().artificialIntelligence.clientEnabled,
  queryCommandEnabled: () => editorConfig.getConfig().artificialIntelligence.clientEnabled,
};

export const aiStopCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    const writer = writerOf(view);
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
    const writer = writerOf(view);
    return { blockList: writer?.aiWriteRecordList ?? [], prevRequestInfo: writer?.prevRequestInfo ?? null };
  },
};

export const aiRefreshCustomConfigCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    const writer = writerOf(view);
    if (!dispatch || !writer) return true;
    void writer.getUserHistory();
    void writer.getUserPreset();
    void writer.getUserScenarioMenu();
    return true;
  },
};
