import type { AIScenario, WriteMode } from '../../base/config/AIConfig';
import { nameIn } from '../context/scenarios';

export enum AIMenuItemType {
  Scenario = 0,
  Menu = 1,
  History = 2,
  Preset = 3,
}

/** What the user may do with an answer. */
export enum AIResultAction {
  Cancel = 0,
  Replace = 1,
  Save = 2,
  Insert = 3,
  ContinueWrite = 4,
  Reload = 5,
}

export interface AIMenuItem {
  id: string;
  text: string;
  type?: AIMenuItemType;
  scenarioName?: string;
  scenarioType?: WriteMode;
  /** Reported in place of the scenario's name. */
  eventLabel?: string;
  /** The address of a picture, or the name of a drawing. */
  icon?: string;
  style?: string;
  submenus?: AIMenuItem[];
  /** A scenario's option: its fields go to the assistant. */
  other?: Record<string, unknown>;
  action?: AIResultAction;
  callback?: (event: unknown) => void;
}

/** The fields of an option that mean something to the assistant. */
export function extraFields(other: Record<string, unknown> | undefined): Record<string, unknown> {
  const { text: _, 'en-text': __, ...fields } = other ?? {};
  return fields;
}

/** A scenario as an entry, with its options below it. */
export function scenarioEntry(
  scenarioName: string,
  scenario: AIScenario,
  isChinese: boolean,
  given: Partial<AIMenuItem> = {},
): AIMenuItem {
  const shared = {
    type: AIMenuItemType.Scenario,
    scenarioName,
    scenarioType: scenario.type,
    ...(given.eventLabel && { eventLabel: given.eventLabel }),
  };
  const id = given.id ?? scenarioName;
  const text = given.text || nameIn(isChinese, scenario) || scenarioName;
  const submenus = scenario.options?.map((option, index) => ({
    ...option,
    ...shared,
    id: typeof option.id === 'string' ? option.id : `${id}-${index}`,
    text: nameIn(isChinese, option) ?? '',
    other: { ...option },
  }));
  return { ...shared, id, text, icon: scenario.icon, ...(submenus?.length && { submenus }) };
}
