import {
  ensureSyntaxTree,
  indentRange,
  indentUnit,
  language,
  StreamLanguage,
  syntaxTree,
} from '@codemirror/language';
import { type ChangeSpec, EditorState, type Line, StateEffect } from '@codemirror/state';
import { languageLoaders, legacyLanguageLoaders } from '../languages/languageLoaders';

/** The parser's own message would take some of the text into the log. */
function check(text: string): void {
  try {
    JSON.parse(text);
  } catch {
    throw new Error('the code is no valid JSON');
  }
}

/** Puts each member and element on a line of its own. Numbers and texts stay as they are written. */
function formatJson(text: string): string {
  check(text);
  const tokens = text.match(/"(?:[^"\\]|\\.)*"|[{}[\],:]|[^\s{}[\],:"]+/g) ?? [];
  let written = '';
  let depth = 0;
  const newLine = () => `\n${'  '.repeat(depth)}`;
  tokens.forEach((token, index) => {
    const opens = token === '{' || token === '[';
    const closes = token === '}' || token === ']';
    const before = tokens[index - 1];
    const isEmpty = closes && (before === '{' || before === '[');
    if (closes) depth--;
    if (closes && !isEmpty) written += newLine();
    written += token === ':' ? ': ' : token;
    if (opens) depth++;
    const next = tokens[index + 1];
    if (token === ',' || (opens && next !== '}' && next !== ']')) written += newLine();
  });
  return written;
}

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

/** What the modes call the pieces whose blanks are part of what they say. */
const literals = /string|heredoc|textblock|cdata|attributevalue/i;

type NodeIterator = ReturnType<ReturnType<typeof syntaxTree>['resolveStack']>;

function startsInLiteral(state: EditorState, { from }: Line): boolean {
  // The simpler modes read a line at a time: a text of several lines is a piece on each of them.
  const isByLine = state.facet(language) instanceof StreamLanguage;
  for (let at: NodeIterator | null = syntaxTree(state).resolveStack(from, 1); at; at = at.next)
    if (literals.test(at.node.name) && (isByLine || at.node.from < from)) return true;
  return false;
}

/** The indent that the code has already. */
function unitOf(state: EditorState): string {
  for (let number = 1; number <= state.doc.lines; number++) {
    const line = state.doc.line(number);
    const indent = /^(\t| {2,8})\S/.exec(line.text)?.[1];
    if (indent && !startsInLiteral(state, line)) return indent;
  }
  return '  ';
}

/** In milliseconds. */
const longestRead = 5000;

/** Sets the code's lines in anew. It never changes what the code says. */
export async function formatCode(name: string | undefined, text: string): Promise<string> {
  if (name === 'Json') return formatJson(text);
  if (!name || !indentable.includes(name) || /<(?:pre|textarea)\b/i.test(text)) return text;
  const mode = await { ...languageLoaders, ...legacyLanguageLoaders }[name]();
  const opened = EditorState.create({ doc: text, extensions: [mode, EditorState.lineSeparator.of('\n')] });
  // A new state reads for a moment only. The next one takes over all that was read.
  if (!ensureSyntaxTree(opened, opened.doc.length, longestRead)) return text;
  const read = opened.update({}).state;
  const { state } = read.update({ effects: StateEffect.appendConfig.of(indentUnit.of(unitOf(read))) });
  const changes: ChangeSpec[] = [];
  indentRange(state, 0, state.doc.length).iterChanges((from, to, _from, _to, insert) => {
    if (!startsInLiteral(state, state.doc.lineAt(from))) changes.push({ from, to, insert });
  }, true);
  return state.update({ changes }).newDoc.toString();
}
