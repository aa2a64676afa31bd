/*
 * Pins down the widths and paddings that `computeNoteLayout` derives from page width, platform,
 * side bar and zoom, and the spacing between blocks. The cases share one store and one platform
 * setting, which the hooks put back around each test.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { platform } from '../config/platform';
import { paragraphSpacingMetrics, paragraphSpacingStyle } from '../looks/paragraphSpacing';
import { setNoteInformation } from '../store/actions';
import { dispatchToStore } from '../store/editorStore';
import { computeNoteLayout } from './noteLayout';

beforeEach(() => platform.init('web'));
afterEach(() => dispatchToStore(setNoteInformation({ zoomValue: 1, flatten: false, lineHeight: null })));

describe('note layout', () => {
  // Here 760 + 2 * 65 = 890 is needed, or 1118 with the side bar. 1200 fits both, so (1200 - 760 -
  // 228) / 2 = 106 is left on each side; 1000 narrows the text to 1000 - 130 - 228 = 642; 800
  // gives up the side bar's margin.
  it.each([
    [1200, { noteWidth: 760, padding: 106, marginRight: 228 }],
    [1000, { noteWidth: 642, padding: 65, marginRight: 228 }],
    [800, { noteWidth: 670, padding: 65, marginRight: 0 }],
  ])('fits a page of %i pixels with the side bar open', (editorWidth, layout) => {
    dispatchToStore({ type: 'UPDATE_TABLE_CONTENT_NAV_BAR', payload: { folded: false } });
    expect(computeNoteLayout({ editorWidth })).toMatchObject(layout);
  });

  it('has its own padding on a phone, whatever the width, when flattened', () => {
    platform.init('ios');
    dispatchToStore(setNoteInformation({ flatten: true, zoomValue: 2 }));
    // 1200 - 2 * 24 = 1152; the zoom divides only the padding, 24 / 2 = 12.
    expect(computeNoteLayout({ editorWidth: 1200 })).toMatchObject({ noteWidth: 1152, padding: 12 });
  });

  it('spaces blocks as the note says', () => {
    expect(paragraphSpacingStyle('2', 'blockquote')).toBe('margin-top:0px; margin-bottom:20px;');
    expect(paragraphSpacingStyle('recommend', 'smarttable')).toMatch(/margin-top:28px;$/);
    expect(paragraphSpacingStyle('', 'h1')).toBe('');
    expect(paragraphSpacingMetrics('recommend', 'blockquote')).toEqual({
      borderTop: 2,
      borderBottom: 2,
      marginTop: 2,
      marginBottom: 2,
    });
    dispatchToStore(setNoteInformation({ lineHeight: '1.5' }));
    expect(paragraphSpacingMetrics('sameLineHeight').borderBottom).toBe(21);
  });
});
