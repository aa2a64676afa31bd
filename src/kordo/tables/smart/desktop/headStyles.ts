/*
 * Describes as data what can be changed of a column's head, and works out the head that results
 * from a click or a pick. An operation names a part of the head and a property in it, and that
 * pair is all that `currentValue` and `withValue` need, so the same functions serve all
 * operations. The functions that change a head return a new one and leave the given one as it was;
 * storing the result is up to the caller.
 */
import type { IconSymbol } from '../../../../common/ui/icons/iconSprite';
import { type HeadInfo, suitText } from '../../../base/tables/headInfos';
import { editorIcons } from '../../../base/widgets/editorIcons';

export interface HeadChoice {
  label: string;
  value: string | number;
}

/**
 * In the list below an operation has either `value`, for a switch, or `choices`, for a menu, but
 * not both.
 */
export interface HeadOperation {
  key: string;
  /** A text key. */
  label: string;
  /**
   * `style` is drawn on the title's text, `cellStyle` on the cell around it.
   */
  part: 'style' | 'cellStyle';
  /**
   * Not unique: underline and strikethrough both write `textDecoration`, so `key` is what tells
   * operations apart.
   */
  name: string;
  icon?: IconSymbol;
  /** What a click switches on and off. */
  value?: string;
  /** It opens a list of values, or of colours. */
  choices?: readonly HeadChoice[] | 'colours';
  fallback?: string | number;
}

/**
 * The values stay numbers because picks are compared with `===`: 14 picked on a head that holds 14
 * is recognised and taken back.
 */
const sizes = [12, 14, 16, 18, 20, 24, 28, 32].map(value => ({ label: String(value), value }));

const fonts = ['sans-serif', 'Serif', 'Courier New'].map(value => ({ label: value, value }));

/** What can be changed of a column's head, group by group. */
export const smarttableHeadStyleOperateList: readonly (readonly HeadOperation[])[] = [
  [
    {
      key: 'handle-font-family',
      label: 'SelectMenu.Font',
      part: 'style',
      name: 'fontFamily',
      choices: fonts,
      fallback: 'sans-serif',
    },
    {
      key: 'handle-font-size',
      label: 'SelectMenu.FontSize',
      part: 'style',
      name: 'fontSize',
      choices: sizes,
      fallback: 14,
    },
  ],
  [
    {
      key: 'bold',
      label: 'SelectMenu.Bold',
      part: 'style',
      name: 'fontWeight',
      value: '800',
      icon: editorIcons.bold,
    },
    {
      key: 'italic',
      label: 'SelectMenu.Italic',
      part: 'style',
      name: 'fontStyle',
      value: 'italic',
      icon: editorIcons.italic,
    },
    {
      key: 'underline',
      label: 'SelectMenu.Underline',
      part: 'style',
      name: 'textDecoration',
      value: 'underline',
      icon: editorIcons.underline,
    },
    {
      key: 'strikethrough',
      label: 'SelectMenu.Strikethrough',
      part: 'style',
      name: 'textDecoration',
      value: 'line-through',
      icon: editorIcons.strikethrough,
    },
  ],
  [
    {
      key: 'color',
      label: 'SelectMenu.Fontcolor',
      part: 'style',
      name: 'color',
      icon: editorIcons.textColor,
      choices: 'colours',
    },
    {
      key: 'highlight',
      label: 'SelectMenu.Highlight',
      part: 'style',
      name: 'backgroundColor',
      icon: editorIcons.highlight,
      choices: 'colours',
    },
    {
      key: 'align',
      label: 'Cell Alignment',
      part: 'cellStyle',
      name: 'textAlign',
      icon: editorIcons.center,
      fallback: 'center',
      choices: [
        { label: 'Align content to left', value: 'left' },
        { label: 'Align content to center', value: 'center' },
        { label: 'Align content to right', value: 'right' },
      ],
    },
    {
      key: 'background',
      label: 'Cell Header Background',
      part: 'cellStyle',
      name: 'background',
      icon: editorIcons.smartTable,
      choices: 'colours',
    },
  ],
];

const currentValue = (head: HeadInfo, { part, name }: HeadOperation) => head[part][name];

/**
 * An operation without `value`, such as a colour, is never on. Weights count as on from 600, so
 * '800' is on and '500' is off. For the rest a substring is enough, so 'underline line-through'
 * switches on both decorations.
 */
export function isSwitchedOn(head: HeadInfo, operation: HeadOperation): boolean {
  const value = currentValue(head, operation);
  if (!value || !operation.value) return false;
  return operation.name === 'fontWeight'
    ? Number.parseInt(String(value), 10) >= 600
    : String(value).includes(operation.value);
}

/**
 * Undefined and the empty string remove the property instead of storing an empty one: taking the
 * size from `{ fontSize: 14, color: 'red' }` leaves `{ color: 'red' }`.
 */
const withValue = (head: HeadInfo, { part, name }: HeadOperation, value?: string | number): HeadInfo => {
  const { [name]: _old, ...rest } = head[part];
  return { ...head, [part]: value === undefined || value === '' ? rest : { ...rest, [name]: value } };
};

/** Several words can share `textDecoration`; every other style is on or off. */
export function toggleHeadStyle(head: HeadInfo, operation: HeadOperation): HeadInfo {
  const now = currentValue(head, operation);
  const { name, value = '' } = operation;
  if (!now) return withValue(head, operation, value);
  // A present value is removed whatever it is, not compared with the operation's own.
  if (name !== 'textDecoration') return withValue(head, operation, undefined);
  // From 'underline', strikethrough gives 'underline line-through', and underline after that gives
  // 'line-through'. When the last word goes, the joined text is empty and `withValue` drops the
  // property.
  const words = String(now).split(/\s+/).filter(Boolean);
  const next = words.includes(value) ? words.filter(word => word !== value) : [...words, value];
  return withValue(head, operation, next.join(' '));
}

/** A value that is picked again is taken back. */
export function chooseHeadStyle(head: HeadInfo, operation: HeadOperation, picked: string | number): HeadInfo {
  const next = withValue(head, operation, currentValue(head, operation) === picked ? undefined : picked);
  // Only a new background calls for the text to be adapted; when the background was just taken
  // back, the text style stays as it is.
  if (operation.name !== 'background' || !next.cellStyle.background) return next;
  return { ...next, style: suitText(next.style, String(picked)) };
}

/** Longer titles are cut. */
export const longestTitle = 100;
