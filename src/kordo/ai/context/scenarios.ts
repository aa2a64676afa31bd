import type { AIScenario, Named } from '../../base/config/AIConfig';
import { editorConfig } from '../../base/config/editorConfig';

export const aiConfig = () => editorConfig.getConfig().artificialIntelligence;

/** What the host says of a scenario; nothing for a name that it doesn't know. */
export function scenarioOf(name: string | null | undefined): AIScenario | undefined {
  const scenarios = aiConfig().scenario;
  return name && scenarios && Object.hasOwn(scenarios, name) ? scenarios[name] : undefined;
}

export const nameIn = (isChinese: boolean, named: Named | undefined): string | undefined =>
  named?.[isChinese ? 'text' : 'en-text'];
