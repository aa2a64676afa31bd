import type { Node } from 'prosemirror-model';
import { useState } from 'react';
import { defaultAvatarImage } from '../../base/schema/editorConstants';

/** A person's picture and name. Who has no picture that loads gets the common one. */
export function MemberCapsuleView({ node }: { node: Node }) {
  const { avatar, name } = node.attrs;
  const [failed, setFailed] = useState<string>();
  const shown = avatar && avatar !== failed ? avatar : defaultAvatarImage;
  return (
    <>
      <img className="member-avatar" src={shown} alt="" onError={() => setFailed(avatar)} />
      <span className="member-name">{name}</span>
    </>
  );
}
