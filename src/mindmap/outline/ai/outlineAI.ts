import * as ai from '../../base/ai/aiEntries';
import { aiDialog } from '../../base/ai/promptClipboard';
import { i18n } from '../i18n';
import { appStore } from '../store/appStore';
import { track } from '../store/report';

const { getState } = appStore;

function writer(): ai.AIWriter {
  const { aiConfig, auth, hostName, platform, user, eventManager, commands } = getState();
  return {
    mode: 'outline',
    configs: { aiConfig, auth, hostName, platform, user },
    i18n,
    dispatch: (event, info) => eventManager?.dispatch(event, info),
    target: () => getState().editNodeId,
    insert: (nodeString, type) =>
      commands?.execs.batchUpdateNodes?.('batchUpdateNodes', JSON.stringify({ nodeString, type }) as never),
  };
}

/** Opens the dialog beside the toolbar's AI button; its answer becomes nodes below the one being written. */
export function handleUseAI(): void {
  if (aiDialog()) return;
  track('ai_helper', 'entry_leftbar', 'outline_mode');
  ai.openAIDialog(writer(), document.querySelector('#outline-toolbar #AI'));
}

/** Has the AI go on from the text of the node that is being written. */
export function handleRequestAI(text: string): void {
  track('ai_helper', 'node', 'outline_mode');
  ai.writeNodes(writer(), text);
}
