import { getLogger } from '../../../common/log/loggers';
import { addressRuns, sourceRuns } from '../../../common/trust/addresses';
import { cleanStyle } from '../../../common/trust/noteStyles';
import type { AttrSpec, Attrs } from '../schema/specTypes';
import { styleDeclarations } from './styles';

export type AttrTable = Readonly<Record<string, AttrSpec>>;

const log = getLogger('attrCodec');

/** The types that a value read from markup can take. */
export function typedValue(value: string | null | undefined, type: AttrSpec['type'] = 'string'): unknown {
  switch (type) {
    case 'string':
      return value || null;
    case 'boolean':
      return value === 'true' || value === '1' ? true : value === 'false' || value === '0' ? false : null;
    case 'number':
      return value ? Number.parseInt(value, 10) : null;
    case 'object':
      if (!value) return null;
      try {
        return JSON.parse(value);
      } catch (error) {
        // The value is the note's own text and stays out of the log; the parser's message quotes it.
        const what = `a value of ${value.length} characters (${(error as Error).name})`;
        log.error(`Could not parse json for ${what}. Returning as a string`);
        return value;
      }
    default:
      log.warn(`Invalid type of ${type} used for an attribute. Returning val as a string or null`);
      return value || null;
  }
}

/** An attribute table with the names that each entry has in markup. */
interface CompiledTable {
  entries: { name: string; attribute: string; data: string; type: AttrSpec['type'] }[];
}

const compiled = new WeakMap<AttrTable, CompiledTable>();

const dataName = (name: string) => `data-${name.replace(/[A-Z]/g, capital => `-${capital.toLowerCase()}`)}`;

function compile(table: AttrTable): CompiledTable {
  let result = compiled.get(table);
  if (!result) {
    const entries = Object.entries(table).map(([name, spec]) => ({
      name,
      attribute: name.toLowerCase(),
      data: dataName(name),
      type: spec.type,
    }));
    result = { entries };
    compiled.set(table, result);
  }
  return result;
}

/** Free text in a style declaration: what would end it there is written as a six-digit escape. */
const escapeStyleValue = (value: string) => {
  if (!/[;"'()[\]{}\\\s]/.test(value)) return value;
  const [declaration, ...more] = styleDeclarations(`--vq-x:${value}; --vq-y:`);
  const safe =
    declaration.value === value &&
    more.length === 1 &&
    value.trim() === value &&
    !/\\0000|[\n\r\f]/.test(value);
  if (safe) return value;
  return value.replace(/[;"'()[\]{}\\\s]/g, char => `\\${char.charCodeAt(0).toString(16).padStart(6, '0')}`);
};

const unescapeStyleValue = (value: string) =>
  value.includes('\\00')
    ? value.replace(/\\(00[0-9a-f]{4})/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
    : value;

/** Properties that no browser knows. */
const isOurs = (name: string) => name.startsWith('--vq-') || name.startsWith('-corvanta-');

const asWritten = (declarations: ReturnType<typeof styleDeclarations>) =>
  declarations.map(({ name, value }) => `${name}:${value.trim()}; `).join('');

/** The element's ordinary declarations, as the browser understood them. */
function ordinaryStyle(element: Element, written: ReturnType<typeof styleDeclarations>): string {
  const { style } = element as HTMLElement;
  let text = '';
  for (const name of Array.from(style)) {
    if (isOurs(name)) continue;
    const value = style.getPropertyValue(name).trim();
    // A shorthand that uses a custom property has no readable longhands.
    if (!value) return asWritten(written);
    text += `${name}:${value}; `;
  }
  return text;
}

/**
 * The node attributes that an element of note markup or clipboard HTML holds: for each name of the
 * table the `--vq-` declaration, else the attribute, else the data attribute. Names without a value
 * are absent. The old prefix `-vq-` is replaced on the element itself. Most rules drop the style they
 * read: `keepStyle` false saves gathering it.
 */
export function attrsFromMarkup(element: Element, table: AttrTable, keepStyle = true): Attrs {
  const result: Attrs = {};
  const { attributes } = element;
  if (attributes.length === 0) return result;

  const own: Record<string, string> = {};
  for (let i = 0; i < attributes.length; i++) own[attributes[i].name.toLowerCase()] = attributes[i].value;

  const declared: Record<string, string> = {};
  if (own.style?.includes('-vq-')) {
    const style = own.style.replace(/(^|;)\s*-vq-/g, '$1--vq-');
    if (style !== own.style) {
      own.style = style;
      element.setAttribute('style', style);
    }
    for (const { name, value } of styleDeclarations(style)) {
      if (!name.startsWith('--vq-')) continue;
      // Spaces around a file name belong to it.
      declared[name.slice(5)] = unescapeStyleValue(name === '--vq-filename' ? value : value.trim());
    }
  }

  if (own.style && 'style' in table) {
    if (!keepStyle) own.style = '';
    else {
      const written = styleDeclarations(own.style);
      const ordinary = written.filter(({ name }) => !isOurs(name));
      // What no entry of the table takes stays in the style.
      const unclaimed = written.filter(({ name }) => isOurs(name) && !(name.slice(5) in table));
      own.style = ((ordinary.length ? ordinaryStyle(element, ordinary) : '') + asWritten(unclaimed)).trim();
    }
  }

  for (const { name, attribute, data, type } of compile(table).entries) {
    const value = declared[name] || own[attribute] || own[data];
    if (!value) continue;
    const typed = typedValue(value, type);
    // Text where a number belongs is no value: the node takes its default.
    if (!Number.isNaN(typed)) result[name] = typed;
  }
  return result;
}

const hasValue = (value: unknown) => value !== null && value !== undefined && value !== '';

/**
 * A value as an element has it. Whether it came by a note, a paste or a collaborator, it lays nothing over the
 * page and is no address that runs.
 */
function asText(name: string, value: unknown, { type }: AttrSpec): string {
  if (!hasValue(value)) return '';
  const text = type === 'object' || typeof value === 'object' ? JSON.stringify(value) : String(value);
  if (name === 'style') return cleanStyle(text);
  return (name === 'href' && addressRuns(text)) || (name === 'src' && sourceRuns(text)) ? '' : text;
}

/** The attributes of a node's element in note markup. */
export function attrsToMarkup(attrs: Attrs, table: AttrTable): Record<string, string> {
  const result: Record<string, string> = {};
  let style = '';
  for (const name in table) {
    const spec = table[name];
    const text = spec.vqml && asText(name, attrs[name], spec);
    if (!text) continue;
    if (!spec.vqStyleAttr) {
      if (name === 'style') style = `${text}${/;\s*$/.test(text) ? '' : ';'}${style}`;
      else result[name] = text;
      continue;
    }
    const property = `--vq-${name}`;
    if (style.includes(property)) {
      for (const { name, start, end } of styleDeclarations(style).reverse())
        if (name === property) style = style.slice(0, start) + style.slice(end);
    }
    if (style && !/;\s*$/.test(style)) style += ';';
    style += `${property}:${spec.type === 'object' ? text : escapeStyleValue(text)}; `;
  }
  style = style.trim();
  if (style) result.style = style;
  return result;
}

/** The attributes of a node's element in the view and on the clipboard. */
export function attrsToDom(attrs: Attrs, table: AttrTable): Record<string, string> {
  const result: Record<string, string> = {};
  for (const name in table) {
    const text = asText(name, attrs[name], table[name]);
    if (text) result[table[name].dataAttr ? dataName(name) : name] = text;
  }
  return result;
}
