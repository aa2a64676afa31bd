/**
 * Types the two untyped plugins as functions that extend a parser passed to them.
 */
declare module 'markdown-it-emoji' {
  export const full: (parser: import('markdown-it').MarkdownIt, options?: object) => void;
}
declare module 'markdown-it-mark' {
  const mark: (parser: import('markdown-it').MarkdownIt) => void;
  export default mark;
}
