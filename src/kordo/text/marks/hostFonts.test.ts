/*
 * Checks how fonts pass between the host and the note: what is loaded, what is asked for, and what
 * has to leave the text.
 */
import { undoDepth } from 'prosemirror-history';
import { afterEach, expect, test, vi } from 'vitest';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { marked, openEditor, p, run, shape } from '../../base/testing/testEditor';
import { fontNameCommand } from './fontNameCommand';
import { setFontsInfoCommand } from './hostFontCommands';

afterEach(() => vi.restoreAllMocks());

const facesOf = (family: string) => [...document.fonts].filter(face => face.family.includes(family));

// `document.fonts` is shared by both runs, so the client is part of the font's name and neither
// run counts the other's face.
test.each(['win', 'mac'])('a font of the host is loaded once on %s', client => {
  platform.init(client);
  const fonts = [{ fontGuid: `font-${client}`, fontUrl: 'data:font/woff2;base64,' }];
  const view = openEditor(p('a'));
  for (let i = 0; i < 2; i++) run(view, setFontsInfoCommand, 'setFontsInfo', { fonts });
  expect(facesOf(`font-${client}`)).toHaveLength(1);
});

test('the host is asked for a font that the page has never heard of, and for no other', () => {
  const send = vi.spyOn(HostNotifier, 'send').mockReturnValue(true);
  const view = openEditor(p('|a|'));
  for (const font of ['unknown-font', 'default', 'system-ui', 'Serif'])
    run(view, fontNameCommand, 'fontname', font);
  // The whole list of calls is compared, which also proves that the three other names sent
  // nothing.
  expect(send.mock.calls).toEqual([['getFontsInfo', { fonts: [{ fontGuid: 'unknown-font' }] }]]);
});

test('a font that may no longer be shown leaves the note', () => {
  const view = openEditor(
    p([marked('a', ['fontname', { fontname: "'gone'" }]), marked('b', ['fontname', { fontname: "'kept'" }])]),
  );
  // The mark has its name in quotes and the host's guid has none, so the match relies on the
  // quotes being dropped. An undo depth of 0 shows that the writer can't bring the font back.
  run(view, setFontsInfoCommand, 'setFontsInfo', { fonts: [{ fontGuid: 'gone', disabledState: true }] });
  expect(shape(view)).toBe('p(a fontname(b))');
  expect(undoDepth(view.state)).toBe(0);
});
