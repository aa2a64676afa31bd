/*
 * Builds the table's icons once, when the module loads, and offers them by name. Small helpers add
 * the common name prefix and the shared outlines, so the entries below supply mostly their own
 * strokes. The record's type demands an entry for each CellType and also admits other strings,
 * such as the currency names; a string without an entry gives undefined.
 */
import { defineIcon, type IconSymbol } from '../../../common/ui/icons/iconSprite';
import type { CellType } from '../cells/cellTypes';

/**
 * The prefix separates these names from those of other icon sets: 'date' is defined as
 * 'smarttable-date'.
 */
const icon = (name: string, drawing: string) => defineIcon(`smarttable-${name}`, drawing);
/**
 * The circle reaches from 4 to 20 on both axes, so a sign has to stay within that. It is drawn
 * after the circle and so lies on top.
 */
const coin = (name: string, sign: string) => icon(name, `<circle cx="12" cy="12" r="8"/>${sign}`);
/**
 * The line at height 10 runs from 4.5 to 19.5, exactly the width of the frame. The two short
 * strokes start at 4, above the frame's top edge at 6, and end within it at 7.5.
 */
const page =
  '<rect x="4.5" y="6" width="15" height="13.5" rx="1.5"/><path d="M4.5 10h15M8.5 4v3.500M15.5 4v3.5"/>';
/**
 * Shared by member and createMember. The head spans 8.5 to 15.5 across, which leaves room for the
 * plus sign of createMember between 16 and 20; a wider head would run into it.
 */
const person = '<circle cx="12" cy="8.5" r="3.5"/><path d="M5 19.500c.5-4 3.2-6 7-6s6.5 2 7 6"/>';

/** By the name of a column's type, or of its currency. */
export const smartTableIcons: Readonly<Record<CellType, IconSymbol> & Record<string, IconSymbol>> = {
  EURO: coin('EURO', '<path d="M15 9a3.5 3.5 0 10 0 6M7.5 11h5.500M7.5 13h5.5"/>'),
  RMB: coin('RMB', '<path d="M9 7.500l3 4 3-4M12 11.500v5M9.5 12h5M9.5 14.250h5"/>'),
  attachment: icon(
    'attachment',
    '<path d="M18.5 11.500l-6.2 6.200a4 4 0 01-5.7-5.700l6.7-6.700a2.7 2.7 0 013.8 3.800l-6.6 6.600a1.3 1.3 0 01-1.9-1.900l5.9-5.9"/>',
  ),
  checkBox: icon(
    'checkBox',
    '<rect x="5" y="5" width="14" height="14" rx="2.5"/><path d="M8.5 12l2.5 2.5 4.5-5"/>',
  ),
  count: icon('count', '<path d="M17 6.500V5H7l5.5 7L7 19h10v-1.5"/>'),
  createMember: icon('createMember', `${person}<path d="M18 5v4M16 7h4"/>`),
  createTime: icon('createTime', '<circle cx="12" cy="12" r="8"/><path d="M12 7.500V12l3 2"/>'),
  currency: coin(
    'currency',
    '<path d="M14.5 9.500c-.5-1-1.4-1.3-2.5-1.3-1.4 0-2.5.6-2.5 1.8 0 2.6 5.2 1.3 5.2 4 0 1.2-1.2 1.9-2.7 1.9-1.3 0-2.3-.5-2.7-1.500M12 7v10"/>',
  ),
  date: icon('date', page),
  degree: icon(
    'degree',
    '<path d="M12 4.500l2.3 4.7 5.2.7-3.8 3.6.9 5.2-4.6-2.5-4.6 2.5.9-5.2-3.8-3.6 5.2-.7z"/>',
  ),
  dollar: coin(
    'dollar',
    '<path d="M14.5 9.500c-.5-1-1.4-1.3-2.5-1.3-1.4 0-2.5.6-2.5 1.8 0 2.6 5.2 1.3 5.2 4 0 1.2-1.2 1.9-2.7 1.9-1.3 0-2.3-.5-2.7-1.500M12 7v10"/>',
  ),
  formula: icon(
    'formula',
    '<path d="M15 5.500c-2.5-1-3.5.5-3.9 2.500L9.3 17c-.4 2-1.5 3-3.3 2M7.5 11h6M14 13l5 5.500M19 13l-5 5.5"/>',
  ),
  member: icon('member', person),
  multipleSelect: icon(
    'multipleSelect',
    '<path d="M4.5 7l1.5 1.5 2.5-3M4.5 13l1.5 1.5 2.5-3M4.5 19l1.5 1.5 2.5-3M12 7h8M12 13h8M12 19h8"/>',
  ),
  number: icon('number', '<path d="M9.5 4.500L7.5 19.500M16.5 4.500l-2 15M5 9.500h15M4 14.500h15"/>'),
  percent: icon(
    'percent',
    '<circle cx="7.5" cy="7.5" r="2.5"/><circle cx="16.5" cy="16.5" r="2.5"/><path d="M18 5.500L6 18.5"/>',
  ),
  progressBar: icon(
    'progressBar',
    '<rect x="3.5" y="9" width="17" height="6" rx="3"/><path d="M6.5 12h6" stroke-width="3"/>',
  ),
  singleSelect: icon(
    'singleSelect',
    '<circle cx="12" cy="12" r="8"/><path d="M8.5 10.500l3.5 3.5 3.5-3.5"/>',
  ),
  sortedlist: icon(
    'sortedlist',
    '<path d="M10 6.500h10M10 12h10M10 17.500h10M4.5 5.500L6 4.500v4M4.5 15.500c.5-1 2.5-1 2.5.3 0 1.2-2.5 2-2.5 3.400h2.7"/>',
  ),
  text: icon('text', '<path d="M6 7.500V5.500h12v2M12 5.500v13M9.5 18.500h5"/>'),
  updateTime: icon(
    'updateTime',
    '<path d="M19.5 12a7.5 7.5 0 11-2.2-5.300L19.5 9M19.5 5v4h-4M12 8v4.200l2.7 1.6"/>',
  ),
};
