import type { Untie } from '../../../common/note/NoteLife';
import { noteLives } from '../../base/noteLives';
import { SNAPSHOT_TITLE_ID } from '../constants';
import { treeContainer } from '../nodeElements';

const snapshotClass = 'outline--snapshot';
/** Rows out of sight are laid out too. */
const drawnClass = 'outline--drawn';

let unlock: Untie | undefined;

export const isSnapshotShown = (): boolean => document.getElementById(SNAPSHOT_TITLE_ID) !== null;

/** Brings every row to the top of the page, below a title, for the host's picture of it. */
export function startSnapshot(title: string): void {
  const host = treeContainer();
  if (!host) return;
  let heading = document.getElementById(SNAPSHOT_TITLE_ID);
  if (!heading) {
    unlock = noteLives.current.access.lock();
    host.classList.add(drawnClass, snapshotClass);
    host.dataset.originMarginTop = host.style.marginTop;
    host.style.marginTop = `${-(host.getBoundingClientRect().top + window.scrollY)}px`;
    heading = document.createElement('div');
    heading.id = SNAPSHOT_TITLE_ID;
    host.before(heading);
  }
  heading.textContent = title;
}

/**
 * A browser that begins again to leave rows out knows only in its next frame which of them are in sight: a press that
 * came before would find none of them.
 */
const leaveRowsOut = ({ classList }: HTMLElement): number =>
  requestAnimationFrame(() => isSnapshotShown() || classList.remove(drawnClass));

export function endSnapshot(): void {
  document.getElementById(SNAPSHOT_TITLE_ID)?.remove();
  const host = treeContainer();
  if (host) {
    host.classList.remove(snapshotClass);
    host.style.marginTop = host.dataset.originMarginTop || '0px';
    delete host.dataset.originMarginTop;
    leaveRowsOut(host);
  }
  // Who was writing goes on, in the rows as they are again.
  unlock?.();
}
