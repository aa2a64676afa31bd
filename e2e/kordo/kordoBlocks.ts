/** Stored markup of the blocks that have no plain HTML form. */
const summary = (kind: string, guid: string) =>
  btoa(JSON.stringify({ [kind]: { guid, pageNum: 1, time: 1 } }));

/**
 * The `guid` passes through `btoa`, which throws on characters above U+00FF; `text` goes in as
 * markup.
 */
export const bookLine = (guid: string, text: string) =>
  `<div style="--vq-summary:${summary('bookFragment', guid)};">${text}</div>`;
export const thoughtLine = (guid: string, text: string) =>
  `<div style="--vq-summary:${summary('userExperience', guid)};">${text}</div>`;
/**
 * Each argument becomes a line in its own `div`, so `codeBlock('a', 'b')` holds two.
 */
export const codeBlock = (...lines: string[]) =>
  `<div style="--vq-codeblock:true;">${lines.map(line => `<div>${line}</div>`).join('')}</div>`;
export const callout = (lines: string) => `<div style="--vq-callout:true;">${lines}</div>`;
/**
 * Base64 may contain "+", which is stored as "_"; the other characters stay as they are.
 */
export const formula = (tex: string) =>
  `<img style="--vq-mathblock:true;--vq-latex:${btoa(tex).replaceAll('+', '_')};" src="data:,"/>`;
export const card = (href: string) =>
  `<a href="${href}" style="--vq-type:bookmark;"><var title="title">A page</var>${href}</a>`;
