/*
 * Replaces the context part of a field by its label and a select, and keeps both in step with the
 * kind stored in the part's style. A choice is written to the style first and then reported as a
 * change of the card. Fields without a context part are left as they are.
 */
import { EditorLogger } from '../base/log/editorLog';
import { setStyle } from '../base/styles/styleText';
import {
  type FieldInfo,
  findSubElementByName,
  markerOf,
  TEMPLATE_STYLE_ATTR_CONTEXT_NAME,
} from './FieldInfo';
import { valueDidChangeForFieldInfo } from './setupPlainTextFieldFormFieldInfo';

const log = new EditorLogger('dravo.template.util');

/** Lets one choose of which kind the value is: at home, at work… */
export function setupContextFieldFromFieldInfo(info: FieldInfo, contexts: string[]): void {
  const { container, template } = info;
  const { localization } = template.opt;
  const context = findSubElementByName(container, 'context');
  if (!context) return;
  info.contextNode = context;
  const labelOf = (name: string) => {
    const label = localization[`${name}-label`];
    if (!label) log.warning(`No l18n option for template ${name}-label`);
    return label || name;
  };
  const stored = markerOf(context, TEMPLATE_STYLE_ATTR_CONTEXT_NAME);
  // The stored kind "fax" has no option of its own, so it is shown as "work-fax"; the style
  // changes only when somebody chooses.
  const current = stored === 'fax' ? 'work-fax' : stored;
  const shown = document.createElement('span');
  shown.textContent = labelOf(current);
  const chooser = document.createElement('select');
  chooser.className = 'vq-editable-select-context';
  chooser.tabIndex = -1;
  for (const name of contexts)
    chooser.add(new Option(labelOf(name), name, name === current, name === current));
  // A select picks its first option by itself, which would show a kind that the card does not
  // have.
  if (!contexts.includes(current)) chooser.selectedIndex = -1;
  chooser.addEventListener('change', () => {
    setStyle(context, TEMPLATE_STYLE_ATTR_CONTEXT_NAME, chooser.value);
    shown.textContent = localization[`${chooser.value}-label`] || chooser.value;
    valueDidChangeForFieldInfo(info);
  });
  context.classList.add('vq-editable-context');
  // The old text goes only now, after the kind has been read from the element's style.
  context.replaceChildren(shown, chooser);
  if (context.parentElement) setStyle(context.parentElement, 'text-decoration', 'none');
}
