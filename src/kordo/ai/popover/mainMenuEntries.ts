/*
 * Turns the popover's state and the assistant's configuration into the groups of its opening menu.
 * Scenario names from the gateway's list, or from the configuration if none of those is usable,
 * become entries split by whether they create text. Saved prompts and earlier requests follow
 * under titles of their own.
 */
import { WriteMode } from '../../base/config/AIConfig';
import { kordoL10n } from '../../base/l10n/localizer';
import type { AIPopoverState } from '../../base/store/actions';
import type { AIPrompt } from '../../base/store/slices/popovers/aiRecords';
import { hostFeatureScenarios } from '../context/aiContext';
import { AIPopoverMode } from '../context/popoverStates';
import { aiConfig, scenarioOf } from '../context/scenarios';
import { type AIMenuItem, AIMenuItemType, scenarioEntry } from './menuEntries';

export interface MenuGroup {
  title?: string;
  entries: AIMenuItem[];
}

/** The gateway lists scenarios by name, or in groups that have a list of their own. */
function namesIn(list: unknown): string[] {
  // Anything but an array gives no names, which also ends the recursion at an entry without
  // `scenarios`.
  if (!Array.isArray(list)) return [];
  return list.flatMap(entry => {
    if (typeof entry === 'string') return entry;
    // A name wins over a nested list: `{ name: 'a', scenarios: ['b'] }` gives only 'a'.
    const name = entry?.scenarioName ?? entry?.scenario_name ?? entry?.name;
    return typeof name === 'string' ? name : namesIn(entry?.scenarios);
  });
}

const promptEntry = (type: AIMenuItemType, record: AIPrompt, index: number): AIMenuItem[] => {
  const text = record.text ?? record.input ?? record.prompt;
  const name = record.scenarioName ?? record.scenario_name;
  const scenarioName = typeof name === 'string' ? name : undefined;
  // The type in front keeps a preset and a history record with the same guid apart.
  const id = `${type}-${record.guid ?? index}`;
  return typeof text === 'string' && text ? [{ id, type, text, scenarioName }] : [];
};

const most = 20;

/** What the popover offers before anything is asked: what fits the selection first. */
export function mainMenuGroups(
  { mode, orderedScenarioList, presetList, historyList }: AIPopoverState,
  isChinese: boolean,
): MenuGroup[] {
  const { scenario = {}, defaultScenarioName, suggestedQuestionScenarioName } = aiConfig();
  const hidden = [defaultScenarioName, suggestedQuestionScenarioName, ...hostFeatureScenarios.keys()];
  // Names without a configured scenario go here, before the fallback is decided, so a list of
  // unknown names counts as empty.
  const ordered = namesIn(orderedScenarioList).filter(name => scenarioOf(name));
  const names = [...new Set(ordered.length ? ordered : Object.keys(scenario))];
  const entries = names
    .filter(name => !hidden.includes(name))
    .map(name => scenarioEntry(name, scenarioOf(name)!, isChinese));
  const isCreate = ({ scenarioType }: AIMenuItem) => scenarioType === WriteMode.Create;
  const create = { entries: entries.filter(isCreate) };
  const improve = { entries: entries.filter(entry => !isCreate(entry)) };
  // Cut before records without text are dropped, so such a record still uses up one of the 20
  // places.
  const presets = presetList.slice(0, most);
  return [
    ...(mode === AIPopoverMode.SelectedText ? [improve, create] : [create, improve]),
    {
      title: kordoL10n.t('ai custom prompt'),
      entries: presets.flatMap((record, i) => promptEntry(AIMenuItemType.Preset, record, i)),
    },
    {
      title: kordoL10n.t('ai history list'),
      entries: historyList
        .slice(0, most)
        .flatMap((record, i) => promptEntry(AIMenuItemType.History, record, i)),
    },
  ].filter(group => group.entries.length);
}
