import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

export interface ImageLinkMenuState {
  position: { left: number; top: number } | null;
  link: string;
  reference: string | null;
  /** Who has pressed the button writes the address; the pointer alone only shows it. */
  isPressed?: boolean;
  /** `isWriting`: the focus stays where the user has it. */
  onLinkChange?: (link: string, isWriting?: boolean) => void;
  onMouseEnter?: () => void;
  onMouseLeave?: () => void;
}

export const UPDATE_IMAGE_LINK_MENU = 'UPDATE_IMAGE_LINK_MENU';
export const HIDE_IMAGE_LINK_MENU = 'HIDE_IMAGE_LINK_MENU';

export const updateImageLinkMenu = (payload: Partial<ImageLinkMenuState>) =>
  action(UPDATE_IMAGE_LINK_MENU, payload);
export const hideImageLinkMenu = () => action(HIDE_IMAGE_LINK_MENU);

const initialState: ImageLinkMenuState = { position: null, link: '', reference: '' };

export const imageLinkMenu: Reducer<ImageLinkMenuState> = editorSlice(() => initialState, {
  [UPDATE_IMAGE_LINK_MENU]: merge,
  [HIDE_IMAGE_LINK_MENU]: () => initialState,
});
