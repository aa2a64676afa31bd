import { editorConfig } from '../../base/config/editorConfig';
import type { WriteMode } from '../../base/config/WriteMode';

/** The name of a thing in the configuration, in both languages. */
export interface Named {
  text?: string;
  'en-text'?: string;
}

export interface AIScenario extends Named {
  type?: WriteMode;
  icon?: string;
  options?: (Named & Record<string, unknown>)[];
  needContent?: boolean;
}

export const aiConfig = () => editorConfig.getConfig().artificialIntelligence;

/** What the host says of a scenario; nothing for a name that it doesn't know. */
export function scenarioOf(name: string | null | undefined): AIScenario | undefined {
  const scenarios = aiConfig().scenario;
  return name && scenarios && Object.hasOwn(scenarios, name) ? scenarios[name] : undefined;
}

export const nameIn = (isChinese: boolean, named: Named | undefined): string | undefined =>
  named?.[isChinese ? 'text' : 'en-text'];
