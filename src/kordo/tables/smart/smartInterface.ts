/*
 * Wraps three interface imports in functions, so that they can load on first use.
 */
import { onFirstUse } from '../onFirstUse';

export const smartControls = onFirstUse(() => import('./controls/SmartTableControls'));
export const desktopMenus = onFirstUse(() => import('./desktop/contextMenus'));
export const phoneSheets = onFirstUse(() => import('./phone/smartTableMenus'));
