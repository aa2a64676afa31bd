import type { Extension } from '@codemirror/state';
import { codeLanguages } from '../../base/schema/codeLanguageTable';
import { steadyMode } from './steadyMode';

export type LanguageLoaders = { readonly [displayName: string]: () => Promise<Extension> };

/** Fetches a mode by the name that the library's own list has for it. */
const mode = (name: string) => async (): Promise<Extension> => {
  const { languages } = await import('@codemirror/language-data');
  const found = languages.find(language => language.name === name);
  if (!found) throw new Error(`no mode for ${name}`);
  return steadyMode(await found.load());
};

/** The first ones write more than their plain language, so that a pasted component looks right too. */
export const languageLoaders: LanguageLoaders = {
  'Plain Text': async () => [],
  JavaScript: mode('JSX'),
  TypeScript: mode('TSX'),
  'C++': mode('C++'),
  CSS: mode('CSS'),
  HTML: mode('HTML'),
  PHP: mode('PHP'),
  SQL: mode('SQL'),
  XML: mode('XML'),
  Java: mode('Java'),
  Json: mode('JSON'),
  Markdown: mode('Markdown'),
  Python: mode('Python'),
  Rust: mode('Rust'),
  Twig: mode('Jinja'),
  Vue: mode('Vue'),
  Handlebars: async () => (await import('./handlebars')).handlebars,
};

const otherNames: { readonly [displayName: string]: string } = {
  Bash: 'Shell',
  'Closure Stylesheets': 'Closure Stylesheets (GSS)',
  COBOL: 'Cobol',
  CommonLisp: 'Common Lisp',
  Django: 'Jinja',
  Elixir: 'Ruby',
  Jinja2: 'Jinja',
  Matlab: 'Octave',
  mbox: 'Mbox',
  Mllike: 'SML',
  'N-Triples': 'NTriples',
  'Objective C': 'Objective-C',
  Properties: 'Properties files',
  RPM: 'RPM Spec',
  Tiddlywiki: 'TiddlyWiki',
  Tiki: 'Tiki wiki',
  VB: 'VB.NET',
  Wast: 'WebAssembly',
};

/** Languages whose mode is simpler: words and strings are told apart, not their meaning. */
export const legacyLanguageLoaders: LanguageLoaders = Object.fromEntries(
  codeLanguages
    .filter(name => !Object.hasOwn(languageLoaders, name) && name !== 'Lezer')
    .map(name => [name, mode(otherNames[name] ?? name)]),
);
