import { isTable } from '../../base/dom/nodeKinds';

interface CompatibleOptions {
  /** Asks only for a sound structure. */
  loose?: boolean;
  /** The content was made elsewhere. */
  foreignSource?: boolean;
}

type AnsweredTable = HTMLTableElement & { compat?: boolean };

/** Undefined: it is to be tested again. */
export const markCompatible = (table: AnsweredTable, compatible: boolean | undefined): void => {
  table.compat = compatible;
};

const isMSTable = (table: Element) =>
  /\bMso/.test(table.className) || /(?:^|[;\s])mso-/.test(table.getAttribute('style') ?? '');

/** The frames in which older clients and mails hand on a whole note. */
function isNoteFrame(table: HTMLElement): boolean {
  if (table.getAttribute('border') !== '0') return false;
  const { backgroundColor } = table.style;
  return (
    table.getAttribute('bgcolor')?.toLowerCase() === '#d4dde5' ||
    backgroundColor === 'rgb(212, 221, 229)' ||
    (backgroundColor === 'rgb(55, 74, 91)' &&
      table.style.getPropertyValue('--light-background-color') === 'rgb(212, 221, 229)')
  );
}

/** What the newer editor keeps in its smart tables, this one would lose. */
export const isSmartTable = (table: Element): boolean =>
  /--vq-type:\s*smarttable/i.test(table.getAttribute('style') ?? '') ||
  table.querySelector(':scope > thead > tr[style*="--vq-compatible"]') !== null;

const oldFrame = ['border', 'cellpadding', 'cellspacing'];

function decide(table: HTMLTableElement, { loose, foreignSource }: CompatibleOptions): boolean {
  const sections = (name: string) => table.querySelectorAll(`:scope > ${name}`).length;
  if (!table.tBodies.length || !table.rows.length || sections('tfoot') > 1 || sections('thead') > 1)
    return false;
  if (table.parentElement?.closest('table') || (!loose && table.querySelector('table'))) return false;
  if (isNoteFrame(table) || isSmartTable(table)) return false;
  if (!loose) {
    if (isMSTable(table)) return true;
    if (oldFrame.some(name => table.hasAttribute(name))) {
      const [border, padding, spacing] = oldFrame.map(name => table.getAttribute(name));
      if (border === '1' && padding === '2' && spacing === '0') {
        if (table.getAttribute('width') === '100%') table.removeAttribute('width');
        return true;
      }
      if (
        !['1', '0', null].includes(border) ||
        ![padding, spacing].every(value => ['0', null].includes(value))
      )
        return false;
      for (const name of oldFrame) table.removeAttribute(name);
      return true;
    }
    if (table.style.borderColor === 'transparent') return false;
  }
  return !foreignSource || table.querySelector('colgroup col[style*="width:"]') !== null;
}

/** Whether the editor can edit the table as one of its own. The first answer stays. */
export function isCompatible(table: Node, options: CompatibleOptions = {}): boolean {
  if (!isTable(table)) return false;
  const answered = table as Node as AnsweredTable;
  answered.compat ??= decide(answered, options);
  return answered.compat;
}
