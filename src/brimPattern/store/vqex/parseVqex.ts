import { md5 } from '@noble/hashes/legacy.js';
import { parseInert } from '../../../common/dom/inertDocument';
import { isVoid } from './voidElements';

export interface VqexResource {
  hash: string;
  filename?: string;
  filesize?: string | number;
  mime: string;
  url: string;
  metaexist: true;
  state: 'loaded';
  /** The bytes as base64 text, once they are here. */
  data?: string;
  size?: number;
}

export interface VqexMetaData {
  title?: string;
  sourceText: string;
  sourceApplication?: string;
  contentClass?: string;
}

export interface VqexNote {
  title: string;
  /** The note's markup as the HTML parser writes it. */
  vqml?: string;
  resources: Record<string, VqexResource>;
  metaData: VqexMetaData;
}

const emptyTag = /<([a-z][\w:-]*)((?:[^<>"']|"[^"<]*"|'[^'<]*')*)\/>/gi;

const toHex = (bytes: Uint8Array) => Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('');

const textOf = (scope: ParentNode | null, name: string): string | undefined =>
  scope?.querySelector(name)?.textContent || undefined;

/** The text of the first such element. Taken from the file itself, since HTML knows these names as others. */
function rawTextOf(text: string, name: string): string {
  const found = new RegExp(`<${name}(?:\\s[^>]*)?>([^<]*)</${name}>`, 'i').exec(text);
  return found ? (parseInert(found[1]).textContent ?? '') : '';
}

/** The note of an export file, with `signature` on the addresses of what it keeps elsewhere. */
export function parseVqex(text: string, signature = ''): VqexNote {
  const prepared = text
    .replace(/<content>\s*<!\[CDATA\[\s*<\?xml/i, () => '<content><?xml')
    .replace(/<\/vq-note>\s*\]\]>\s*<\/content>/i, () => '</vq-note></content>')
    .replace(emptyTag, (tag, name: string, attributes: string) =>
      isVoid(name) ? tag : `<${name}${attributes.trimEnd()}></${name}>`,
    );
  const file = parseInert(prepared);
  const attributes = file.querySelector('note-attributes');
  const title = rawTextOf(text, 'title');
  const metaData: VqexMetaData = {
    title: title || undefined,
    sourceText: rawTextOf(text, 'source'),
    sourceApplication: textOf(attributes ?? file, 'source-application'),
    contentClass: textOf(attributes ?? file, 'content-class'),
  };
  const resources: VqexNote['resources'] = {};
  const parts = [...file.querySelectorAll('resource')];
  for (const part of parts) {
    const resource = readResource(part, signature);
    if (resource.hash) resources[resource.hash] = resource;
  }
  // A body that leaves elements open would otherwise take them in.
  for (const part of [attributes, ...parts, ...file.querySelectorAll('created, updated')]) part?.remove();
  return { title, vqml: file.querySelector('content')?.innerHTML, resources, metaData };
}

function readResource(part: Element, signature: string): VqexResource {
  const shared = { metaexist: true, state: 'loaded' } as const;
  const filename = textOf(part, 'file-name');
  const mime = textOf(part, 'mime');
  const data = textOf(part, 'data')?.replace(/\s+/g, '');
  if (data) {
    if (!mime) throw new Error('a resource with data has no type');
    const bytes = Uint8Array.from(atob(data), character => character.charCodeAt(0));
    const type = mime.trim();
    return {
      ...shared,
      hash: toHex(md5(bytes)),
      filename,
      mime: type,
      url: `data:${type};base64,${data}`,
    };
  }
  const [, hash, name, size] = /^[^:]*:([^:]*):[^:]*:([^:]*):[^:]*:([^:]*)/.exec(filename ?? '') ?? [];
  const url = `${textOf(part, 'source-url') ?? ''}&sig=${signature}`;
  return { ...shared, hash, filename: name, filesize: size, mime: mime ?? '', url };
}
