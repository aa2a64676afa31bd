/**
 * Builds one lookup from language id to display name out of two lists, then derives the list of
 * names from it. The pairs in `current` state their id outright, while names in `further` get
 * theirs from `furtherIds` or by lowercasing. All of it is computed once, when the module loads.
 */
const current: readonly [id: string, name: string][] = [
  ['plainText', 'Plain Text'],
  ['javascript', 'JavaScript'],
  ['html', 'HTML'],
  ['css', 'CSS'],
  ['sql', 'SQL'],
  ['python', 'Python'],
  ['rust', 'Rust'],
  ['xml', 'XML'],
  ['json', 'Json'],
  ['markdown', 'Markdown'],
  ['java', 'Java'],
  ['cpp', 'C++'],
  ['lezer', 'Lezer'],
  ['php', 'PHP'],
  ['wast', 'Wast'],
  ['twig', 'Twig'],
  ['handlebars', 'Handlebars'],
  ['typescript', 'TypeScript'],
  ['vue', 'Vue'],
];

/**
 * Split at bare commas: a space after one would end up in both name and id. `C#` gets the id `c#`.
 */
const further =
  'APL,ASN.1,Asterisk,Bash,C,C#,Clojure,Closure Stylesheets,CMake,COBOL,CoffeeScript,CommonLisp,Crystal,Cypher,D,Dart,diff,Django,Dockerfile,DTD,Dylan,EBNF,ECL,Eiffel,Elm,Elixir,Erlang,Factor,FCL,Forth,Fortran,F#,Gas,Gherkin,Go,Groovy,Haskell,Haxe,HTTP,IDL,Jinja2,Julia,Kotlin,LESS,LiveScript,Lua,Mathematica,Matlab,mbox,mIRC,Mllike,Modelica,MscGen,MUMPS,Nginx,NSIS,N-Triples,Objective C,OCaml,Octave,Oz,Pascal,Perl,Pig,PowerShell,Properties,ProtoBuf,Puppet,Q,R,RPM,Ruby,Sass,Scala,Scheme,SCSS,Shell,Smalltalk,Solr,SPARQL,Spreadsheet,sTeX,Stylus,Swift,Tcl,Textile,Tiddlywiki,Tiki,TOML,Troff,TTCN,Turtle,VB,VBScript,Velocity,Verilog,VHDL,Web IDL,XQuery,Yacas,YAML,Z80';

/**
 * Keys must match the name in `further` exactly, or the lowercase form is used: `n-triples`
 * instead of `ntriples`.
 */
const furtherIds: { readonly [name: string]: string } = {
  'ASN.1': 'asn1',
  'N-Triples': 'ntriples',
  'Objective C': 'objective-c',
  'Web IDL': 'webidl',
};

/** Display names by language id. Notes and pickers know a language by its display name. */
export const codeLanguageTable: { readonly [id: string]: string } = Object.fromEntries([
  ...current,
  ...further.split(',').map(name => [furtherIds[name] ?? name.toLowerCase(), name]),
]);

/**
 * Keeps the table's order, from `Plain Text` to `Z80`.
 */
export const codeLanguages: readonly string[] = Object.values(codeLanguageTable);

/** Those that stand first in every picker. */
export const hotCodeLanguages: readonly string[] = [
  'Plain Text',
  'JavaScript',
  'TypeScript',
  'Python',
  'Java',
  'C++',
  'HTML',
  'CSS',
  'SQL',
  'Json',
  'Markdown',
  'Shell',
];
