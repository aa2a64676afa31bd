/*
 * Builds the ghost from the provider's image, moves it with the pointer and takes it away at the
 * end. It lives in `state.ghost`; a drag without an image leaves that unset, and the other
 * functions then do nothing. Removal reads the ghost, target and type, so it must run before the
 * state is reset.
 */
import { getContainer } from '../../base/dom/tools';
import { windowRect } from '../../base/dom/zoom';
import { type DragState, dragtypes, type Pointer } from '../../base/drag/DragState';
import { providerFor } from './dragProviders';

/** As long as the style sheet lets it fly. */
const flight = 300;

/** What follows the pointer while a block is dragged. It shows with the first move. */
export function setGhostImage(state: DragState): void {
  const image = state.target && providerFor(state.dragType)?.getGhostImage?.(state.target);
  if (!image) return;
  // An earlier ghost may still be flying back.
  getContainer().querySelector('.vq-dragdrop-ghost')?.remove();
  const ghost = document.createElement('div');
  ghost.className = 'vq-dragdrop-ghost vq-dragdrop-ghost-moving';
  ghost.style.opacity = '0';
  if (state.dragType === dragtypes.TABLE) ghost.style.width = '120px';
  ghost.append(image);
  state.ghost = getContainer().appendChild(ghost);
}

export function updateGhostPosition({ clientX, clientY }: Pointer, { ghost }: DragState): void {
  if (!ghost) return;
  // Page coordinates: at clientX 200 with the page scrolled by 50, left is 230px.
  ghost.style.left = `${window.scrollX + clientX - 20}px`;
  ghost.style.top = `${window.scrollY + clientY - 10}px`;
  ghost.style.opacity = '1';
}

/** With `animate` it flies back to what was dragged. */
export function removeGhost(state: DragState, animate: boolean): void {
  const { ghost, target } = state;
  if (!ghost) return;
  // A target that has left the document offers no place to fly to.
  if (!animate || !target?.isConnected) {
    ghost.remove();
    return;
  }
  const { top, left, width, height } =
    providerFor(state.dragType)?.getHintRect?.(state) ?? windowRect(target);
  ghost.classList.add('vq-dragdrop-ghost-dropping');
  Object.assign(ghost.style, {
    top: `${window.scrollY + top}px`,
    left: `${window.scrollX + left}px`,
    width: `${width}px`,
    height: `${height}px`,
    opacity: '0',
  });
  // The timer holds the element itself, so resetting the state meanwhile does no harm.
  setTimeout(() => ghost.remove(), flight);
}
