/**
 * Tells the type checker what imports of style sheets, images, inlined files and workers yield; it
 * emits no code.
 */
declare module '*.module.css' {
  const classes: { readonly [name: string]: string };
  export default classes;
}
declare module '*.css' {}
declare module '*.svg' {
  const address: string;
  export default address;
}
declare module '*?inline' {
  const content: string;
  export default content;
}
declare module '*?worker&inline' {
  const InlineWorker: new () => Worker;
  export default InlineWorker;
}
