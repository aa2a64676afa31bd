import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { openAIPopover } from '../../ai/context/aiContext';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { placeholderActions as act, openAssistant, openMoreOfAssistant } from './placeholderActions';
import { placeholderIcons as icons } from './placeholderIcons';

export interface PlaceholderEntry {
  id: string;
  text?: string;
  /** A drawing of the page, or the address of a picture. */
  icon: IconSymbol | string;
  /** Gets the element that was pressed. */
  act: (element: HTMLElement) => void;
  /** Read out where there is no text. */
  label?: string;
  /** A tap on it hides the keyboard. */
  hidesKeyboard?: boolean;
}

const entry = (id: string, textKey: string, icon: IconSymbol, action: () => void): PlaceholderEntry => ({
  id,
  text: kordoL10n.t(textKey),
  icon,
  act: action,
});

export const templates = () =>
  entry('templates', 'placeholder-button-templates', icons.templates, act.templates);
export const smartTable = () =>
  entry('smarttable', 'placeholder-button-smarttable', icons.smartTable, act.smartTable);
export const bulletedList = (variant = '') =>
  entry('ul', `placeholder-button-bulletlist${variant}`, icons.bulletedList, act.bulletedList);
export const numberedList = (variant = '') =>
  entry('ol', `placeholder-button-orderedlist${variant}`, icons.numberedList, act.numberedList);
export const files = () => entry('files', 'placeholder-button-files', icons.files, act.files);
export const image = () => entry('image', 'placeholder-button-image', icons.image, act.files);
export const video = () => entry('video', 'placeholder-button-videos', icons.video, act.video);
export const checkbox = () => entry('checkbox', 'placeholder-button-checkbox', icons.checkbox, act.checkbox);
export const todoList = () => entry('todolist', 'placeholder-button-todolist', icons.todoList, act.todoList);
/** A browser has no recorder of the host's. */
export const audio = () =>
  platform.getIsWeb()
    ? entry('audio', 'Local Audio', icons.audio, act.files)
    : entry('audio', 'placeholder-button-audios', icons.audio, act.recording);

const openPopover = (scenarioName?: string) => openAIPopover(undefined, undefined, scenarioName ?? null);
const hidesKeyboard = true;

export const aiWrite = (): PlaceholderEntry => ({
  ...entry('ai', 'ai write', icons.ai, () => openAssistant(openPopover)),
  hidesKeyboard,
});

export const aiSlides = () =>
  entry('aippt', 'ai ppt', icons.slides, () => openAssistant(openPopover, 'aippt'));

/** Opens the rest of what the assistant can do beside the entry. */
export const aiMore = (openMenu: (element: HTMLElement) => void, hasText = true): PlaceholderEntry => ({
  id: 'ai-more',
  [hasText ? 'text' : 'label']: kordoL10n.t('ai more'),
  icon: icons.more,
  act: element => openMoreOfAssistant(() => openMenu(element)),
  hidesKeyboard,
});

/** The scenarios that the host lists for an empty note. */
export function aiScenarios(isChinese: boolean): PlaceholderEntry[] {
  const ai = editorConfig.getConfig().artificialIntelligence;
  const isMobile = platform.getIsMobile();
  const listed = (!isMobile && ai.placeholderV2) || ai.placeholder || [];
  const scenarios = ai.scenario ?? {};
  const language = isChinese ? 'text' : 'en-text';
  return listed.flatMap(item => {
    const name = item.scenarioName;
    const scenario = Object.hasOwn(scenarios, name) ? scenarios[name] : undefined;
    if (!scenario || (!isMobile && scenario.toggle && ai[scenario.toggle] !== true)) return [];
    return [
      {
        id: name,
        text: item[language] || scenario[language],
        icon: scenario.icon || icons.ai,
        act: () => openAssistant(openPopover, name),
        hidesKeyboard,
      },
    ];
  });
}

/** Adds an entry to the last row that has room for it, in a row that isn't nearly full. */
export function withLast(groups: PlaceholderEntry[][], entry: PlaceholderEntry, size: number) {
  const last = groups.at(-1);
  return last && last.length < size ? [...groups.slice(0, -1), [...last, entry]] : [...groups, [entry]];
}

/** Rows of at most `size` entries. */
export function inGroups(entries: PlaceholderEntry[], size: number): PlaceholderEntry[][] {
  const groups: PlaceholderEntry[][] = [];
  for (let i = 0; i < entries.length; i += size) groups.push(entries.slice(i, i + size));
  return groups;
}
