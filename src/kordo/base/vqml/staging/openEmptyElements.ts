const voidTags = /^(?:area|base|br|col|command|embed|hr|img|input|keygen|link|meta|param|source|track|wbr)$/i;

/** Notes are XML, the browser's parser reads HTML: there only void elements close themselves. */
export function openEmptyElements(markup: string): string {
  return markup.replace(
    /<([a-z][\w:.-]*)(?![\w:.-])((?:[^"'<>]|"[^"]*"|'[^']*')*?)\/>/gi,
    (tag, name, attributes) =>
      voidTags.test(name) || /=[^\s"']*$/.test(attributes) ? tag : `<${name}${attributes}></${name}>`,
  );
}
