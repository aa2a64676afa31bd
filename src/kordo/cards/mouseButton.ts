/*
 * Tells which mouse button an event is about. Outside Firefox it looks up which and then button;
 * in Firefox, or when neither is known, it reads the buttons mask.
 */
import { browserChecks } from '../../common/dom/browserChecks';

export enum MouseButton {
  None = -1,
  Left = 0,
  Middle = 1,
  Right = 2,
  Other = 3,
}

const { None, Left, Middle, Right, Other } = MouseButton;
/**
 * Here 0 stands for no button, so a move with which 0 gives None although its button is 0 as well.
 */
const byWhich = [None, Left, Middle, Right];
const byButton = [Left, Middle, Right, Other, Other];

export function getMouseButton(event: MouseEvent): MouseButton {
  if (!browserChecks.isFirefox) {
    const { which } = event;
    const found = (typeof which === 'number' ? byWhich[which] : undefined) ?? byButton[event.button];
    if (found !== undefined) return found;
  }
  const { buttons } = event;
  if (buttons & 1) return Left;
  if (buttons & 2) return Right;
  if (buttons & 4) return Middle;
  return buttons & 24 ? Other : None;
}
