/*
 * Renders the capsule into a page with no picture, with one that fails to load and with one that
 * loads, and checks which image and name end up shown.
 */
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { createSchema } from '../../base/schema/createSchema';
import { defaultAvatarImage } from '../../base/schema/editorConstants';
import { MemberCapsuleView } from './MemberCapsuleView';

const schema = createSchema();
const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACADs=';

test.each([
  ['none', null, defaultAvatarImage],
  ['one that can not be loaded', 'data:image/png;base64,AAAA', defaultAvatarImage],
  ['one that loads', picture, picture],
])('a person with a picture: %s', async (_what, avatar, shown) => {
  const place = document.body.appendChild(document.createElement('div'));
  const node = schema.nodes.membercapsule.create({ name: 'Anna', avatar });
  createRoot(place).render(<MemberCapsuleView node={node} />);
  // Polled, because React draws after render has returned and the fallback for a broken picture
  // waits for the image's error event.
  await expect.poll(() => place.querySelector('img')?.src).toBe(shown);
  expect(place.textContent).toBe('Anna');
});
