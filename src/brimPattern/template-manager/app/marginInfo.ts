/*
 * Turns the margins a host sends into CSS lengths: the note's become padding of the content, the
 * scroll area's become margins of the app.
 */
import { withoutNulls } from '../../../common/data/withoutNulls';
import type { HostMargin } from '../../../common/host/mediator/SetupConfig';

export interface MarginInfo {
  contentPadding: Record<string, string>;
  appMargin: Record<string, string>;
}

/**
 * 12 becomes '12px', while '5px' stays as it is.
 */
const length = (value: number | string): string =>
  typeof value === 'string' && value.includes('px') ? value : `${value}px`;
/**
 * Units are dropped for adding, and what is no number counts as 0: '10px' and 40 give 50.
 */
const sum = (a: number | string, b: number | string = 0): number =>
  (Number.parseFloat(String(a)) || 0) + (Number.parseFloat(String(b)) || 0);

export function marginInfo(margin?: HostMargin | null): MarginInfo {
  // Nulls must go first, since defaults only stand in for undefined.
  const { scroll = {}, note = {}, offset = {} } = withoutNulls(margin) ?? {};
  return {
    contentPadding: {
      paddingTop: length(note.top ?? 0),
      paddingRight: length(note.right ?? 0),
      paddingBottom: length(note.bottom ?? 0),
      paddingLeft: length(note.left ?? 0),
    },
    appMargin: {
      marginTop: length(scroll.top ?? 0),
      marginRight: length(sum(scroll.right ?? 0, offset.width)),
      marginBottom: length(sum(scroll.bottom ?? 0, offset.height)),
      marginLeft: length(scroll.left ?? 0),
    },
  };
}
