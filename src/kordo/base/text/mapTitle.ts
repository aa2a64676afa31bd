import type { Attrs } from 'prosemirror-model';

/** What a map card is called: its place, or where its route begins and ends. */
export const mapTitle = ({ poiName, fromName, toName }: Attrs): string =>
  poiName || `${fromName ?? ''} - ${toName ?? ''}`;
