import type { MindMapConfigs } from '../MindMapConfigs';
import { isDesktopClient } from '../platform';
import type { StringTable } from '../texts/StringTable';
import { AIModal } from './AIModal';
import { type ModalRoot, modalRoot } from './aiWork';
import { handleOpenAI } from './handleOpenAI';
import { aiDialog } from './promptClipboard';
import { runAIWriting } from './runAIWriting';

/** The view that the AI writes for. */
export interface AIWriter {
  mode: 'mindmap' | 'outline';
  configs: Partial<Pick<MindMapConfigs, 'aiConfig' | 'auth' | 'hostName' | 'platform' | 'user'>>;
  i18n: Pick<StringTable, 'getString'>;
  dispatch(event: string, info: object): void;
  /** The id of the node that an answer would go to now. */
  target(): string | undefined;
  /** Makes nodes of an answer: that of the dialog ("leftbar"), or one to a node's text ("toolbar"). */
  insert(answer: string, source: 'leftbar' | 'toolbar'): void;
}

/** Goes on when the user may use the AI: desktop clients decide by a switch, the others ask the service. */
function withAIAccess({ configs, dispatch }: AIWriter, run: (root: ModalRoot) => void): void {
  if (!isDesktopClient(configs.platform))
    handleOpenAI({ callback: run, eventManager: { dispatch }, user: configs.user });
  else if (configs.aiConfig?.clientEnabled === false) dispatch('notify', { name: 'aiClientDisabled' });
  else run(modalRoot);
}

/** Opens the dialog beside the toolbar's AI button. */
export function openAIDialog(writer: AIWriter, anchorEl: Element | null): void {
  if (aiDialog()) return;
  const { aiConfig = {}, auth, hostName, platform, user } = writer.configs;
  const isDesktop = isDesktopClient(platform);
  withAIAccess(writer, root =>
    root.render(
      <AIModal
        aiConfig={aiConfig}
        anchorEl={anchorEl}
        auth={isDesktop ? auth : ''}
        hostName={isDesktop ? hostName : ''}
        eventManager={writer}
        i18n={writer.i18n}
        mode={writer.mode}
        platform={platform}
        user={user}
        onConfirm={writer.insert}
        onClose={root.unmount}
      />,
    ),
  );
}

/** Has the AI go on from the text of the node that is being written. */
export function writeNodes(writer: AIWriter, text: string): void {
  const { auth = '', hostName = '', platform = '' } = writer.configs;
  const { dispatch, i18n } = writer;
  const target = writer.target();
  withAIAccess(writer, root => {
    if (!aiDialog()) root.unmount();
    runAIWriting({
      text,
      auth,
      hostName,
      platform,
      dispatch,
      i18n,
      onAnswer(answer) {
        // The user may be at another node by now: the answer isn't for that one.
        if (target && target === writer.target()) writer.insert(answer, 'toolbar');
      },
    });
  });
}
