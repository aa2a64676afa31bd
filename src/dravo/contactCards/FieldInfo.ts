import { EditorLogger } from '../base/log/editorLog';
import { getMetadata } from '../base/styles/metadata';
import { getStyle } from '../base/styles/styleText';
import type { Field } from './fields/Field';
import type { Template } from './Template';

export const FIELD_TYPES = [
  'title',
  'field',
  'textarea',
  'phone',
  'email',
  'twitter',
  'linkedin',
  'facebook',
  'weibo',
  'address',
  'profile-image',
] as const;

export type FieldType = (typeof FIELD_TYPES)[number];

interface FieldPlace {
  node: HTMLElement;
  name: string;
  type: FieldType;
}

/** One value of a contact card. */
export interface FieldInfo extends FieldPlace {
  /** Where it comes among the card's fields: so it is found again when the card is saved. */
  index: number;
  template: Template;
  container: HTMLElement;
  object?: Field;
  contextNode?: HTMLElement;
  isMultiline?: boolean;
  /** What is written there now. */
  html?: string;
}

export const TEMPLATE_STYLE_ATTR_CONTEXT_NAME = '-corvanta-context-name';
const editable = '-corvanta-editable';
const log = new EditorLogger('dravo.template.util');

/** The editor keeps some properties of the stored style in attributes. */
export const markerOf = (element: Element, name: string): string =>
  getStyle(element, name) || (getMetadata(element, name) ?? '');

export function iterateFields(root: ParentNode): FieldPlace[] {
  const places: FieldPlace[] = [];
  for (const node of root.querySelectorAll<HTMLElement>('*')) {
    const type = markerOf(node, editable) as FieldType;
    if (FIELD_TYPES.includes(type)) places.push({ node, name: getStyle(node, 'x-corvanta'), type });
    else if (type) log.severe(`Invalid -corvanta-editable field mode! ${type}`);
  }
  return places;
}

function isOfFieldWithin(root: HTMLElement, element: HTMLElement): boolean {
  for (let at = element.parentElement; at && at !== root; at = at.parentElement)
    if (markerOf(at, editable)) return true;
  return false;
}

/** The field's own: one that it holds has a value and a context of its own. */
export const subElements = (root: HTMLElement, name: string): HTMLElement[] =>
  [...root.querySelectorAll<HTMLElement>('[style*="x-corvanta"]')].filter(
    element => getStyle(element, 'x-corvanta') === name && !isOfFieldWithin(root, element),
  );

export const findSubElementByName = (root: HTMLElement, name: string): HTMLElement | null =>
  subElements(root, name).at(-1) ?? null;
