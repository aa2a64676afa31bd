import { AIModal } from '../base/ai/AIModal';
import { runAIWriting } from '../base/ai/runAIWriting';
import { type AIUser, withAIAccess } from '../base/ai/withAIAccess';
import { isDesktopClient } from '../base/platform';
import { i18n } from './i18n';
import type { TreeLayout } from './TreeLayout';

const userOf = (layout: TreeLayout): AIUser => ({
  configs: layout.configs,
  dispatch: (event, info) => layout.dispatch(event, info),
});

/** Opens the dialog beside the toolbar's AI button; its answer becomes nodes below the selected one. */
export function openAIDialog(layout: TreeLayout): void {
  if (document.getElementById('AI-Modal')) return;
  const { configs, eventManager, platform } = layout;
  const isDesktop = isDesktopClient(platform);
  withAIAccess(userOf(layout), root =>
    root.render(
      <AIModal
        aiConfig={configs.aiConfig ?? {}}
        anchorEl={document.querySelector('.toolbar__node-ai')}
        auth={isDesktop ? configs.auth : ''}
        hostName={isDesktop ? configs.hostName : ''}
        eventManager={eventManager}
        i18n={i18n}
        platform={platform}
        user={configs.user}
        onConfirm={(answer, source) => layout.changes.handleBatchNodesUpdate(answer, source)}
        onClose={() => root.unmount()}
      />,
    ),
  );
}

/** Has the AI go on from the text of the node that is being written. */
export function writeNodes(layout: TreeLayout, text: string): void {
  const { auth, hostName } = layout.configs;
  const current = () => (layout.singleNode ?? layout.editingNode)?.data.id;
  const target = current();
  const user = userOf(layout);
  withAIAccess(user, root => {
    root.unmount();
    runAIWriting({
      text,
      auth,
      hostName,
      platform: layout.platform,
      dispatch: user.dispatch,
      i18n,
      // The user may be at another node by now: the answer isn't for that one.
      onAnswer: answer =>
        target && target === current() && layout.changes.handleBatchNodesUpdate(answer, 'toolbar'),
    });
  });
}
