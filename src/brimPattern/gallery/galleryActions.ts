/*
 * Gives the gallery's views plain functions to call, each of which dispatches one action to the
 * shared `galleryState`. The makers at the top fix an action's type and shape, so that a caller
 * passes only the data. Except for the modals, the types repeat the keys of the slices in
 * `galleryState`, and both must change together. Nothing is returned: the effect is seen by
 * reading the state.
 */
import { uniqueKey } from '../../common/store/uniqueKey';
import type { TemplateNoteRef, TemplateRecord } from '../store/catalogue/catalogueTypes';
import { type ApplyPopupState, type GalleryMenu, type GalleryMessage, galleryState } from './galleryState';
import { Modal, type ModalData } from './modalsSlice';

const action =
  <Payload = void>(type: string) =>
  (payload: Payload) =>
    void galleryState.dispatch({ type, payload });
const modal = (type: string) => (data?: ModalData) => void galleryState.dispatch({ type, data });
/**
 * Picks three fields, so that the modal isn't handed the whole catalogue record.
 */
const preview =
  (type: string) =>
  ({ title, templateId, templateType }: TemplateRecord) =>
    modal(type)({ title, templateId, templateType });

export const updateSearchText = action<string>('SearchField/UPDATE_SEARCH_TEXT');
export const cleanSearchText = action('SearchField/CLEAN_SEARCH_TEXT');
export const updateApplyingStatus = action<boolean>('Applying/UPDATE_APPLYING_STATUS');
export const updateModalApplyingStatus = action<boolean>('Applying/UPDATE_MODAL_APPLYING_STATUS');
export const updateSelectedSeriesId = action<number>('Sidebar/UPDATE_SELECTED_SERIES_ID');
export const setActiveSubseriesId = action<number>('SubseriesNavbar/SET_ACTIVE_SUBSERIES_ID');
export const showApplyMenu = action<ApplyPopupState>('ApplyPopupMenu/SHOW_APPLY_MENU');
export const hideApplyMenu = action('ApplyPopupMenu/HIDE_APPLY_MENU');
export const updateSelectedNote = action<TemplateNoteRef | null>('Preview/UPDATE_SELECTED_NOTE');
/**
 * The name becomes the key: `setLoading('notes', true)` sends `{ notes: true }`, so one action
 * type serves any number of loads.
 */
export const setLoading = (name: string, isLoading: boolean) =>
  action<object>('Loading/SET')({ [name]: isLoading });

export const closeModal = modal(Modal.none);
export const startClosingModal = modal(Modal.isClosing);
export const openTemplatePreview = preview(Modal.templatePreview);
export const openMobilePreview = preview(Modal.mobilePreview);

export const createMenu = (menu: Omit<GalleryMenu, 'id' | 'enabled'>) =>
  action<object>('Menu/CREATE_MENU')({ menu: { ...menu, enabled: true, id: uniqueKey() } });
/**
 * Only disables the menu; its entry stays in the state until `cleanupMenu` takes it out by the
 * same id.
 */
export const dismissMenu = (id: string) => action<object>('Menu/DISMISS_MENU')({ id });
export const cleanupMenu = (id: string) => action<object>('Menu/CLEANUP_MENU')({ id });

/**
 * A timestamp given by the caller wins over the present time, as it is spread later.
 */
export const addMessage = (message: Omit<GalleryMessage, 'timestamp'> & { timestamp?: number }) =>
  void galleryState.dispatch({ type: 'Message/ADD_MESSAGE', message: { timestamp: Date.now(), ...message } });
/**
 * Needs the very object from the state, since messages are compared by identity; `addMessage`
 * stores a copy of what it was given.
 */
export const removeMessage = (message: GalleryMessage) =>
  void galleryState.dispatch({ type: 'Message/REMOVE_MESSAGE', message });
