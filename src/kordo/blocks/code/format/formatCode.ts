import { ensureSyntaxTree, indentRange, indentUnit } from '@codemirror/language';
import { EditorState } from '@codemirror/state';
import { languageLoaders, legacyLanguageLoaders } from '../languages/languageLoaders';
import { formatJson } from './formatJson';

/** In these the blanks at a line's start mean nothing, so that they can be set anew. */
const indentable = [
  'JavaScript',
  'TypeScript',
  'CSS',
  'LESS',
  'SCSS',
  'Java',
  'C',
  'C++',
  'C#',
  'PHP',
  'Rust',
  'Go',
  'Kotlin',
  'Dart',
  'Scala',
  'Objective C',
  'XML',
  'HTML',
  'Vue',
];

/** The indent that the code has already. */
function unitOf(text: string): string {
  const first = /^(\t| {2,8})\S/m.exec(text)?.[1];
  return first ?? '  ';
}

/** In milliseconds. */
const longestRead = 5000;

/** Sets the code's lines in anew. It never changes what the code says. */
export async function formatCode(language: string | undefined, text: string): Promise<string> {
  if (language === 'Json') return formatJson(text);
  if (!language || !indentable.includes(language) || /<(?:pre|textarea)\b/i.test(text)) return text;
  const mode = await { ...languageLoaders, ...legacyLanguageLoaders }[language]();
  const opened = EditorState.create({
    doc: text,
    extensions: [mode, indentUnit.of(unitOf(text)), EditorState.lineSeparator.of('\n')],
  });
  // A new state reads for a moment only; what it hasn't read keeps its indents. The next one takes all of it over.
  ensureSyntaxTree(opened, opened.doc.length, longestRead);
  const { state } = opened.update({});
  const { doc } = state.update({ changes: indentRange(state, 0, state.doc.length) }).state;
  return doc.toString();
}
