import { md5 } from '@noble/hashes/legacy.js';
import { fromBase64 } from 'lib0/buffer';
import { parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';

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
  /** The note's markup as it stands in the file. */
  vqml?: string;
  resources: Record<string, VqexResource>;
  metaData: VqexMetaData;
}

export const hashOf = (bytes: Uint8Array): string =>
  Array.from(md5(bytes), byte => byte.toString(16).padStart(2, '0')).join('');

/** Exporters write what XML refuses: control characters, a bare "&", and names that only HTML knows. */
const asXml = (text: string): string =>
  text
    .replace(/<!\[CDATA\[.*?\]\]>|&(?!(?:lt|gt|amp|quot|apos);)(?:#?\w+;)?/gs, found =>
      found.startsWith('<') ? found : escapeMarkup(parseInert(found).textContent ?? ''),
    )
    .replace(/[^\t\n\r\x20-\ufffd]/g, '');

/** Exporters differ in the case of their names. */
const named = (scope: Document | Element, name: string): Element[] =>
  [...scope.getElementsByTagName('*')].filter(({ localName }) => localName.toLowerCase() === name);

const textOf = (scope: Document | Element, name: string): string | undefined =>
  named(scope, name)[0]?.textContent || undefined;

/** The note's markup is text to the file around it, and is carried over as such. */
function bodyOf(content: Element): string {
  const sections = [...content.childNodes].filter(node => node.nodeType === Node.CDATA_SECTION_NODE);
  if (sections.length > 0) return sections.map(({ nodeValue }) => nodeValue).join('');
  return (content.firstElementChild ? content.innerHTML : (content.textContent ?? '')).trim();
}

/** The note of an export file, with `signature` on the addresses of what it keeps elsewhere. */
export function parseVqex(text: string, signature = ''): VqexNote {
  const file = new DOMParser().parseFromString(asXml(text.trim()), 'application/xml');
  if (named(file, 'parsererror').length > 0) throw new Error('the export file is no XML');
  const [content] = named(file, 'content');
  const vqml = content && bodyOf(content);
  // Elements of the note itself are none of the file's.
  content?.remove();
  const [attributes = file] = named(file, 'note-attributes');
  const metaData: VqexMetaData = {
    title: textOf(file, 'title'),
    sourceText: textOf(file, 'source') ?? '',
    sourceApplication: textOf(attributes, 'source-application'),
    contentClass: textOf(attributes, 'content-class'),
  };
  const resources: VqexNote['resources'] = {};
  for (const part of named(file, 'resource')) {
    const resource = readResource(part, signature);
    if (resource.hash) resources[resource.hash] = resource;
  }
  return { title: metaData.title ?? '', vqml, resources, metaData };
}

function readResource(part: Element, signature: string): VqexResource {
  const shared = { metaexist: true, state: 'loaded' } as const;
  const filename = textOf(part, 'file-name');
  const mime = textOf(part, 'mime');
  const data = textOf(part, 'data')?.replace(/\s+/g, '');
  if (data) {
    if (!mime) throw new Error('a resource with data has no type');
    const type = mime.trim();
    return {
      ...shared,
      hash: hashOf(fromBase64(data)),
      filename,
      mime: type,
      url: `data:${type};base64,${data}`,
    };
  }
  const [, hash, name, size] = /^[^:]*:([^:]*):[^:]*:([^:]*):[^:]*:([^:]*)/.exec(filename ?? '') ?? [];
  const url = `${textOf(part, 'source-url') ?? ''}&sig=${signature}`;
  return { ...shared, hash, filename: name, filesize: size, mime: mime ?? '', url };
}
