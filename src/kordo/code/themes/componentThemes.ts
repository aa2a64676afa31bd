/*
 * Turns palettes of a few colours into complete themes for the code editor. Each palette goes
 * through one function, which makes two parts: the look of the editor itself, and the colours for
 * the tags that a language's parser puts on its pieces. The dark flag goes into both parts and has
 * to agree between them. The list is built once, when the module loads.
 */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language';
import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { tags as t } from '@lezer/highlight';

/** A colour theme of the code editor. */
export interface ComponentTheme {
  /**
   * What light and dark in codeThemes refer to: a name changed here has to change there too.
   */
  name: string;
  extension: Extension;
}

/** Text and background are in the style sheet, for the plain form of a block needs them too. */
interface Palette {
  /**
   * Left out, the theme counts as light.
   */
  dark?: boolean;
  /** Line numbers. */
  quiet: string;
  selection: string;
  comment: string;
  keyword: string;
  /**
   * Inserted text takes it too, as deleted text takes the colour for invalid.
   */
  string: string;
  /**
   * Booleans, null, escapes, colour values and units share it.
   */
  number: string;
  /** Types, classes and tags. */
  type: string;
  /** Functions, headings and links. */
  call: string;
  /** Properties and attributes. */
  property: string;
  invalid: string;
}

function componentTheme(name: string, palette: Palette): ComponentTheme {
  const { quiet, selection, dark = false } = palette;
  // The ampersand stands for the editor's outer element. The long selector is as specific as the
  // library's own for a focused editor; with the short one alone, the library's selection colour
  // would win while the code has the focus.
  const look = EditorView.theme(
    {
      '&': { color: 'var(--code-text)', backgroundColor: 'var(--code-background)' },
      '.cm-gutters': { color: quiet, backgroundColor: 'var(--code-background)' },
      '.cm-cursor, .cm-dropCursor': { borderLeftColor: 'var(--code-text)' },
      '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground': {
        backgroundColor: selection,
      },
    },
    { dark },
  );
  // A tag without a rule takes that of a more general tag, and failing that the plain text colour.
  // So an ordinary variable name keeps the text colour, while a function's name gets the call
  // colour. With themeType the rules count only in an editor whose look has the same dark flag.
  const colours = HighlightStyle.define(
    [
      { tag: [t.comment, t.meta, t.documentMeta], color: palette.comment },
      { tag: [t.keyword, t.modifier, t.operatorKeyword, t.self], color: palette.keyword },
      { tag: [t.string, t.regexp, t.special(t.string), t.attributeValue], color: palette.string },
      { tag: [t.number, t.bool, t.null, t.atom, t.escape, t.color, t.unit], color: palette.number },
      { tag: [t.typeName, t.className, t.namespace, t.tagName, t.standard(t.name)], color: palette.type },
      {
        tag: [
          t.function(t.variableName),
          t.function(t.propertyName),
          t.macroName,
          t.labelName,
          t.link,
          t.url,
        ],
        color: palette.call,
      },
      { tag: [t.propertyName, t.attributeName, t.definition(t.propertyName)], color: palette.property },
      { tag: [t.invalid], color: palette.invalid },
      { tag: t.inserted, color: palette.string },
      { tag: t.deleted, color: palette.invalid },
      { tag: t.heading, color: palette.call, fontWeight: 'bold' },
      { tag: t.strong, fontWeight: 'bold' },
      { tag: t.emphasis, fontStyle: 'italic' },
      { tag: t.strikethrough, textDecoration: 'line-through' },
    ],
    { themeType: dark ? 'dark' : 'light' },
  );
  // Both are needed: the look alone would leave the code in the plain text colour.
  return { name, extension: [look, syntaxHighlighting(colours)] };
}

/**
 * Palettes without the dark flag are the light ones. Bespin is dark, and codeThemes names it for
 * both light and dark, so that theme looks the same in either.
 */
export const componentThemes: readonly ComponentTheme[] = [
  componentTheme('default', {
    quiet: '#8a8a92',
    selection: '#cfe0f7',
    comment: '#71717a',
    keyword: '#9a2fae',
    string: '#2a7a3b',
    number: '#b4500e',
    type: '#0b6e84',
    call: '#2460c4',
    property: '#8a5a00',
    invalid: '#c9303c',
  }),
  componentTheme('barf', {
    dark: true,
    quiet: '#858b94',
    selection: '#3d4f69',
    comment: '#949ba5',
    keyword: '#c99bf0',
    string: '#9ccf8a',
    number: '#f0a877',
    type: '#74cdd6',
    call: '#84b6f7',
    property: '#e2c27d',
    invalid: '#f58088',
  }),
  componentTheme('noctisLilac', {
    quiet: '#8982ac',
    selection: '#d9d0f5',
    comment: '#746d98',
    keyword: '#c02a78',
    string: '#1e7a5a',
    number: '#5b4bd6',
    type: '#a04a12',
    call: '#0a6d93',
    property: '#7c3fb5',
    invalid: '#c9303c',
  }),
  componentTheme('coolGlow', {
    dark: true,
    quiet: '#777ba6',
    selection: '#2f3570',
    comment: '#9195bd',
    keyword: '#5fd0ee',
    string: '#8fe39c',
    number: '#f4a6d7',
    type: '#b6a2ff',
    call: '#a5e27a',
    property: '#f3d27a',
    invalid: '#ff8a8a',
  }),
  componentTheme('bespin', {
    dark: true,
    quiet: '#8f8272',
    selection: '#56483a',
    comment: '#a29482',
    keyword: '#7fb2dd',
    string: '#95c36c',
    number: '#e08a5c',
    type: '#cf9fd8',
    call: '#f0c558',
    property: '#e0ae74',
    invalid: '#f08070',
  }),
  componentTheme('paraisoLight', {
    quiet: '#857b80',
    selection: '#cfd2c0',
    comment: '#6f6569',
    keyword: '#7b4f9f',
    string: '#21724a',
    number: '#b3471f',
    type: '#a03a72',
    call: '#06688c',
    property: '#7d5c00',
    invalid: '#c3362c',
  }),
  componentTheme('paraisoDark', {
    dark: true,
    quiet: '#8d8187',
    selection: '#574555',
    comment: '#a59aa0',
    keyword: '#f98a7f',
    string: '#6fcf9a',
    number: '#fbb254',
    type: '#68cdc2',
    call: '#5cc6ef',
    property: '#fdd35a',
    invalid: '#f3808c',
  }),
];
