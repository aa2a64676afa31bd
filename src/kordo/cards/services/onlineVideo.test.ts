/*
 * Runs the online video command in an editor once for each row of client name, source and expected
 * address. The address is also the verdict: where it is undefined, the command must be disabled,
 * must not succeed and must leave no video in the note.
 */
import { afterEach, expect, test } from 'vitest';
import { platform } from '../../base/config/platform';
import { openEditor, p, run } from '../../base/testing/testEditor';
import { onlineVideoCommand } from './onlineVideoCommand';

const client = platform.getClient();
// The platform is shared by the module, so the client found at the start is put back after each
// row.
afterEach(() => platform.init(client));

const address = 'https://player.bilibili.com/player.html?bvid=BV1xx411c7mD';
const frame = `<iframe src="${address}" width="560" height="315"></iframe>`;

test.each([
  ['web', address, address],
  ['android', frame, `${address}&videowidth=560&videoheight=315`],
  ['android', address, undefined],
])('a video on %s from %s', (name, source, href) => {
  platform.init(name as 'web');
  const view = openEditor(p('|'));
  const { state, dispatch } = view;
  const isPossible = onlineVideoCommand.queryCommandEnabled!({
    name: 'onlinevideo',
    value: source,
    state,
    dispatch,
    view,
  });
  expect(isPossible).toBe(href !== undefined);
  expect(run(view, onlineVideoCommand, 'onlinevideo', source)).toBe(href !== undefined);
  // Without a video `find` gives undefined, which then equals the missing address.
  const video = view.state.doc.children.find(({ type }) => type.name === 'onlinevideo');
  expect(video?.attrs.href).toBe(href);
});
