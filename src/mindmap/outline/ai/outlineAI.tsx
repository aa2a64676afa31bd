import { AIModal } from '../../base/ai/AIModal';
import { runAIWriting } from '../../base/ai/runAIWriting';
import { type AIUser, withAIAccess } from '../../base/ai/withAIAccess';
import { isDesktopClient } from '../../base/platform';
import { i18n } from '../i18n';
import { appStore } from '../store/appStore';
import { track } from '../store/track';

const { getState } = appStore;

function aiUser(): AIUser {
  const { aiConfig = {}, platform, user } = getState();
  return {
    configs: { aiConfig, platform, user },
    dispatch: (event, info) => getState().eventManager?.dispatch(event, info),
  };
}

function insert(nodeString: string, type: string): void {
  getState().commands?.execs.batchUpdateNodes?.('batchUpdateNodes', JSON.stringify({ nodeString, type }));
}

/** Opens the dialog beside the toolbar's AI button; its answer becomes nodes below the one being written. */
export function openAIDialog(): void {
  if (document.getElementById('AI-Modal')) return;
  const { aiConfig = {}, auth, hostName, eventManager, platform, user } = getState();
  track('ai_helper', 'entry_leftbar', 'outline_mode');
  const isDesktop = isDesktopClient(platform);
  withAIAccess(aiUser(), root =>
    root.render(
      <AIModal
        aiConfig={aiConfig}
        anchorEl={document.getElementById('AI')}
        auth={isDesktop ? auth : ''}
        hostName={isDesktop ? hostName : ''}
        eventManager={eventManager}
        i18n={i18n}
        mode="outline"
        platform={platform}
        user={user}
        onConfirm={insert}
        onClose={() => root.unmount()}
      />,
    ),
  );
}

/** Has the AI go on from the text of the node that is being written. */
export function writeNodes(text: string): void {
  const { editNodeId: target, auth = '', hostName = '', platform } = getState();
  const user = aiUser();
  track('ai_helper', 'node', 'outline_mode');
  withAIAccess(user, root => {
    root.unmount();
    runAIWriting({
      text,
      auth,
      hostName,
      platform,
      dispatch: user.dispatch,
      i18n,
      // The user may be at another node by now: the answer isn't for that one.
      onAnswer: answer => target === getState().editNodeId && insert(answer, 'toolbar'),
    });
  });
}
