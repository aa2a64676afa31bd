import type { Root } from 'react-dom/client';
import type { MindMapConfigs } from '../MindMapConfigs';
import { isDesktopClient } from '../platform';
import { createModalRoot, handleOpenAI } from './handleOpenAI';

export interface AIUser {
  configs: Pick<MindMapConfigs, 'aiConfig' | 'platform' | 'user'>;
  dispatch(event: string, info: object): void;
}

/** Goes on when the user may use the AI: desktop clients decide by a switch, the others ask the service. */
export function withAIAccess({ configs, dispatch }: AIUser, run: (root: Root) => void): void {
  if (!isDesktopClient(configs.platform))
    handleOpenAI({ callback: run, eventManager: { dispatch }, user: configs.user });
  else if (configs.aiConfig?.clientEnabled === false) dispatch('notify', { name: 'aiClientDisabled' });
  else run(createModalRoot());
}
