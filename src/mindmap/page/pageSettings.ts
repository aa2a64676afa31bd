import { withoutNulls } from '../../common/data/withoutNulls';
import { parseJson } from '../../common/text/parseJson';
import type { EditorDelegator } from '../base/EditorDelegator';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { noteLives } from '../base/noteLives';

export function showTheme(theme: string | undefined): void {
  document.documentElement.dataset.theme = theme === 'dark' ? 'dark' : 'light';
}

/** A value that is no record changes nothing here: the core answers for it. */
function recordOf(value: unknown): object {
  try {
    return { ...withoutNulls(typeof value === 'string' ? parseJson<object>(value) : (value as object)) };
  } catch {
    return {};
  }
}

/** Some hosts send their answer as text. */
export const accessCommands = ['content.active', 'changereadonlystatus'];

/** What the host says of the note's surroundings holds for every core, not only for the one that hears it. */
export function keepSetting(configs: MindMapConfigs, command: string, value: unknown): void {
  switch (command) {
    case 'darkmode':
    case 'switchtheme':
      configs.theme = ['true', 'dark'].includes(String(value)) ? 'dark' : 'light';
      showTheme(configs.theme);
      break;
    case 'content.active':
      noteLives.current.access.setByHost(Boolean(value));
      break;
    case 'changereadonlystatus':
      noteLives.current.access.setByHost(!value);
      break;
    case 'margin':
      configs.margin = { note: { top: 0 }, ...recordOf(value) };
      break;
    case 'updateUserInfo':
      configs.user = { ...configs.user, ...recordOf(value) };
      break;
    case 'aiClientEnable':
    case 'aiclientenable':
    case 'aiconfig':
      configs.aiConfig = { ...configs.aiConfig, ...recordOf(value) };
  }
}

/** Tells a core how the settings differ from those that it was made with. */
export function handOverSettings(core: EditorDelegator, given: MindMapConfigs, now: MindMapConfigs): void {
  if (now.theme !== given.theme) core.switchTheme(String(now.theme === 'dark'));
  if (now.margin !== given.margin) core.changeMargin?.(now.margin);
  if (now.user !== given.user) core.execCommand('updateUserInfo', now.user);
  if (now.aiConfig !== given.aiConfig) core.execCommand('aiClientEnable', now.aiConfig);
}
