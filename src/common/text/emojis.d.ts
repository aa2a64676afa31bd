declare module 'markdown-it-emoji/lib/data/full.mjs' {
  /** From alias to emoji. */
  const emojis: { readonly [alias: string]: string };
  export default emojis;
}
