import { getLogger } from '../../../common/log/loggers';
import type { NoteLife, Untie } from '../../../common/note/NoteLife';
import { changeImgBase64 } from '../store/actions';
import { appStore } from '../store/appStore';
import { toDataUrl } from './drawOutline';

const { dispatch, getState } = appStore;
const sessionKey = 'img';

/** The pages around an outline that stands alone look for its picture there. */
function keepInSession(picture: string): void {
  try {
    if (picture) sessionStorage.setItem(sessionKey, picture);
    else sessionStorage.removeItem(sessionKey);
  } catch {
    // Switched off or full: the query still has the picture.
  }
}

/**
 * Only the host of a block asks for its picture. A new block's tree doesn't say yet that it is one, nor do all hosts,
 * but a long outline is hardly a new block, and while it is drawn nobody can write.
 */
function mayBeAskedFor(): boolean {
  const { isStandalone, module, isMindmapInBrimLeaf, nodeAmount } = getState();
  return isStandalone || module || isMindmapInBrimLeaf || nodeAmount <= 100;
}

/** A long outline takes long to draw: it waits for a longer pause in the writing. */
function pause(): number {
  const { isStandalone, module, nodeAmount } = getState();
  if (isStandalone) return 200;
  return Math.max(module ? 500 : 1000, nodeAmount * 3);
}

/** Keeps a picture of the outline in the store, from now on and after every change of its looks, if anybody may ask. */
export function keepPicture(life: NoteLife): void {
  let latest = 0;
  const saveImage = async () => {
    if (!mayBeAskedFor()) return;
    latest += 1;
    const turn = latest;
    try {
      const picture = await life.inTime(toDataUrl());
      if (!picture || turn !== latest) return;
      dispatch(changeImgBase64(picture));
      if (getState().isStandalone) keepInSession(picture);
    } catch (error) {
      // Without a new picture the note keeps the one it has.
      getLogger('mindmap').warn('convert img failed', error);
    }
  };

  let known = getState();
  // The rows are on the screen before their picture is drawn. Only a block's host asks for it soon.
  let stopWaiting: Untie = life.setTimeout(saveImage, known.module ? 50 : known.nodeAmount * 3);
  const follow = () => {
    const before = known;
    known = getState();
    const looks = ['data', 'theme', 'resourcesBaseUrlList'] as const;
    const isWritten = known.text && known.text.writings !== before.text?.writings;
    if (!isWritten && looks.every(field => known[field] === before[field])) return;
    stopWaiting();
    stopWaiting = life.setTimeout(saveImage, pause());
  };
  life.onEnd(appStore.subscribe(follow));
  if (known.isStandalone) life.onEnd(() => keepInSession(''));
}
