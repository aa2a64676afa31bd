/*
 * Reduces modal actions to one active modal, any number of global ones beside it, and flags for
 * loading and closing. An action's type is itself a value of the `Modal` table, so opening a modal
 * means dispatching its value, and a type outside the table returns the same state object. Where
 * the data has `global`, a helper works out a partial state, which the reducer spreads over the
 * old one while the active modal keeps its place.
 */
import type { Reducer } from '../../common/store/slice';
import type { TemplateType } from '../store/catalogue/catalogueTypes';

export const Modal = {
  none: 'modals/none',
  loading: 'modals/loading',
  templatePreview: 'modals/templatePreview',
  mobilePreview: 'modals/mobilePreview',
  morePage: 'modals/morePage',
  subseriesPage: 'modals/subseriesPage',
  isClosing: 'modals/is_modal_closing',
  isLoading: 'modals/is_modal_loading',
} as const;

export interface ModalData {
  title?: string;
  templateId?: number;
  templateType?: TemplateType;
  /** It stands beside the active modal, not in its place. */
  global?: boolean;
  /** The global modal that closes. */
  modal?: string;
}

interface ModalsState {
  activeModal: string;
  modalData: ModalData | null;
  isModalClosing: boolean;
  isModalLoading: boolean;
  globalModal: string[];
  globalModalData: Record<string, ModalData>;
  isGlobalModalClosing: Record<string, boolean>;
}

const initial: ModalsState = {
  activeModal: Modal.none,
  modalData: null,
  isModalClosing: false,
  isModalLoading: false,
  globalModal: [],
  globalModalData: {},
  isGlobalModalClosing: {},
};
const types: string[] = Object.values(Modal);

function changeGlobal(state: ModalsState, type: string, data: ModalData): Partial<ModalsState> {
  const { globalModal, globalModalData, isGlobalModalClosing } = state;
  const { modal = '' } = data;
  // Closing only marks the modal; it stays in `globalModal` until `none` arrives with the same
  // `modal`, which also lowers the mark.
  if (type === Modal.isClosing) return { isGlobalModalClosing: { ...isGlobalModalClosing, [modal]: true } };
  if (type !== Modal.none)
    return { globalModal: [...globalModal, type], globalModalData: { ...globalModalData, [type]: data } };
  return {
    globalModal: globalModal.filter(open => open !== modal),
    globalModalData: { ...globalModalData, [modal]: {} },
    isGlobalModalClosing: { ...isGlobalModalClosing, [modal]: false },
  };
}

export const modalsSlice: Reducer<ModalsState> = (state = initial, action) => {
  const { type } = action;
  if (!types.includes(type)) return state;
  const data = action.data as ModalData | undefined;
  const isClosing = type === Modal.isClosing;
  // With a preview active, `loading` only raises `isModalLoading`; with `none` active, it becomes
  // the active modal itself.
  const stays = data?.global || isClosing || (type === Modal.loading && state.activeModal !== Modal.none);
  // Both flags are worked out anew for each known type, so opening another modal lowers
  // `isModalClosing`, and a running load survives only a closing action.
  return {
    ...state,
    ...(data?.global && changeGlobal(state, type, data)),
    ...(!stays && { activeModal: type, modalData: data ?? null }),
    isModalClosing: isClosing && !data?.global,
    isModalLoading: type === Modal.loading || (isClosing && state.isModalLoading),
  };
};
