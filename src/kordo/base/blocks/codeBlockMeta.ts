import { localStore } from '../../../common/storage/localStore';
/** How one code block is shown. */
export interface CodeBlockMeta {
  title: string;
  /** The language's display name. */
  lang: string;
  theme: string;
  showLine: boolean;
  lineWrap: boolean;
}

/** What was last chosen for any block, and what a new one starts with. */
export const CodeBlockStorageKeys = {
  lang: 'codeblockLanguageCache',
  theme: 'codeblockThemeCache',
  showLine: 'codeblockShowLineCache',
  lineWrap: 'codeblockLineWrapCache',
} as const;

export function defaultCodeBlockMeta(): CodeBlockMeta {
  const stored = (name: keyof typeof CodeBlockStorageKeys) => localStore.getItem(CodeBlockStorageKeys[name]);
  return {
    title: '',
    lang: stored('lang') || 'Plain Text',
    theme: stored('theme') || 'default',
    showLine: stored('showLine') !== 'false',
    lineWrap: stored('lineWrap') === 'true',
  };
}

const oldLanguages: readonly { name: string; alias: string }[] = [
  ['javascript', 'javascript'],
  ['c', 'clike'],
  ['php', 'php'],
  ['css', 'css'],
  ['vue', 'vue'],
  ['handlebars', 'handlebars'],
  ['vbscript', 'vbscript'],
  ['go', 'go'],
  ['python', 'python'],
  ['java', 'text/x-java'],
  ['sql', 'text/x-sql'],
  ['swift', 'swift'],
].map(([name, alias]) => ({ name, alias }));

/** The name under which older clients know a language, or false. */
export function isOldLang(language: unknown): { name: string; alias: string } | false {
  return oldLanguages.find(({ name, alias }) => name === language || alias === language) ?? false;
}
