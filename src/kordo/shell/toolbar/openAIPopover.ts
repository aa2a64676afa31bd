/*
 * Derives the popover's mode and position from the selection and puts them in the store; without
 * an editor it does nothing.
 */
import { editorConfig } from '../../base/config/editorConfig';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { showAIPopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';

/** Opens the AI assistant at the selection; the scenario says what it starts with. */
export function openAIPopover(status = 'initial', mode?: string, scenarioName: string | null = null): void {
  const selection = getEditorInstance()?.view.state.selection;
  // Only an explicit false stops it; an unset flag lets it open.
  if (!selection || editorConfig.getConfig().artificialIntelligence.clientEnabled === false) return;
  // A caret at 5 gives 'plain' at 5; a range from 5 to 9 gives 'selectedText' at 9, its end.
  const { empty, from, to } = selection;
  dispatchToStore(
    showAIPopover({
      status,
      mode: mode ?? (empty ? 'plain' : 'selectedText'),
      pos: empty ? from : to,
      scenarioName,
    }),
  );
}
