/*
 * Rewrites a field's element as plain-text markup, marks it when it is empty, and keeps that
 * markup in info.html.
 */
import type { FieldInfo } from './FieldInfo';
import { plainTextHTMLFromElement } from './plainTextHTMLFromElement';

export function normalizeEditableTextElement(info: FieldInfo): HTMLElement {
  const { node, isMultiline } = info;
  const html = plainTextHTMLFromElement(node, isMultiline);
  node.innerHTML = html;
  node.classList.toggle('vq-editable-placeholder', html === '' || html === '<div><br></div>');
  info.html = html;
  return node;
}
