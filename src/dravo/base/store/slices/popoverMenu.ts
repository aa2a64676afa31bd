import { replace } from '../../../../common/store/slice';
import { pageSlice } from '../pageSlice';

export interface PopoverAction {
  id: string;
  icon: 'action-edit' | 'action-preview' | 'action-more-options';
  /** Translated already. */
  label: string;
}

export interface PopoverSetting {
  /** False hides the action. */
  enabled?: boolean;
  /** Gets where the pointer was, in window coordinates. */
  action?: (value: undefined, at: { x: number; y: number }) => void;
}

/** Each request replaces the last; only the first one of an editor brings the definitions. */
export interface PopoverMenuState {
  popoverDefinitions?: Record<string, readonly PopoverAction[]>;
  showPopover?: string | null;
  popoverOpenTime?: number;
  targetElement?: Element | null;
  /** By the action's id. */
  settings?: Record<string, PopoverSetting>;
}

const initial = (): PopoverMenuState => ({});

/** The row of actions above an element of the note. */
export const popoverMenu = pageSlice<PopoverMenuState>(initial, {
  SET_POPOVERMENU_STATE: replace,
  SET_ACTIVE_APP: initial,
});
