import { isInputMethodKey } from '../../common/dom/inputMethod';
import { runBrowserCommand } from '../../common/dom/runBrowserCommand';
import { browserStep, historyKey } from '../../common/dom/undo/historyKeys';
import { pageCommands } from '../base/host/pageCommands';
import {
  type FieldInfo,
  findSubElementByName,
  markerOf,
  TEMPLATE_STYLE_ATTR_CONTEXT_NAME,
} from './FieldInfo';
import { normalizeEditableTextElement } from './normalizeEditableTextElement';

export const valueDidChangeForFieldInfo = ({ template }: FieldInfo): void =>
  void template.execCommand('changes', true);

function listen(info: FieldInfo): void {
  const { node, template } = info;
  const { edits } = template.editor.life;
  let before: string | null | undefined;
  let untie = () => {};
  let selectAll: (() => void) | undefined;
  /** Only the window has lost the focus: one goes on where one was. */
  let isAway = false;
  const tellFocus = (focus: boolean) =>
    pageCommands().notifyAsync('focusChanged', { focus, module: 'content' });

  node.addEventListener('focus', () => {
    if (isAway) {
      isAway = false;
      tellFocus(true);
      return;
    }
    before = info.object?.getHTML();
    untie = edits.open({ close: () => node.blur() });
    selectAll = () => {
      selectAll = undefined;
      if (document.activeElement === node) document.getSelection()?.selectAllChildren(node);
    };
    // The press that brings the focus places the caret after this.
    setTimeout(() => selectAll?.());
    tellFocus(true);
  });
  // The browser's own steps know nothing of texts that the field has tidied up.
  node.addEventListener('beforeinput', event => {
    const command = browserStep(event);
    if (!command) return;
    event.preventDefault();
    template.execCommand(command);
  });
  node.addEventListener('input', event => {
    // Selected now, the first letters would go with the next one.
    selectAll = undefined;
    template.history.note(info, event as InputEvent);
    valueDidChangeForFieldInfo(info);
  });
  node.addEventListener('blur', () => {
    isAway = document.activeElement === node;
    if (isAway) {
      tellFocus(false);
      return;
    }
    untie();
    document.getSelection()?.removeAllRanges();
    normalizeEditableTextElement(info);
    if (info.object?.getHTML() !== before) valueDidChangeForFieldInfo(info);
    tellFocus(false);
  });
  node.addEventListener('keydown', event => {
    selectAll?.();
    if (isInputMethodKey(event)) return;
    const command = historyKey(event);
    if (command && !event.defaultPrevented) template.execCommand(command);
    else if (event.key === 'Enter' && !info.isMultiline) node.blur();
    // With another key it deletes a word, or the line, which the browser does.
    else if (event.key === 'Backspace' && !event.ctrlKey && !event.altKey && !event.metaKey)
      runBrowserCommand('delete');
    else return;
    event.preventDefault();
    event.stopPropagation();
  });
}

/** Makes the field's element a text that is written in, and shows what to write there. */
export function setupPlainTextFieldFormFieldInfo(info: FieldInfo): void {
  const { node, name, type, template, container } = info;
  const { localization, stripStyle } = template.opt;
  node.title = `${localization[`${name}-placeholder-title`] ?? '...'}\u00a0\u00a0\u00a0`;
  node.classList.add('vq-editable', `vq-editable-${type}`);
  normalizeEditableTextElement(info);
  if (stripStyle) node.removeAttribute('style');
  const context = findSubElementByName(container, 'context');
  const label = context && localization[`${markerOf(context, TEMPLATE_STYLE_ATTR_CONTEXT_NAME)}-label`];
  if (label) context.textContent = label;
  listen(info);
}
