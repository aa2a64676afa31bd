/*
 * Reads single values out of the page's state. Called without an argument, a selector looks at the
 * store as it is at that moment; given a state, it reads that one instead.
 */
import { type PageState, store } from './pageStore';

const now = () => store.getState();

export const getMargin = (state: PageState = now()) => state.client.margin;
/**
 * The slice starts with undefined, which counts as not dark.
 */
export const isDarkmodeEnabled = (state: PageState = now()) => state.client.darkmode ?? false;
export const isClientEditable = (state: PageState = now()) => state.client.editable;
export const isDebugEnabled = (state: PageState = now()) => state.client.debug ?? false;
export const getClientName = (state: PageState = now()) => state.client.client;
export const isPlaceholderVisible = (state: PageState = now()) => state.placeholder.visible ?? false;
export const isEditorLocked = (state: PageState = now()) => state.mediator.editorLocked;
export const activeEditor = (state: PageState = now()) => state.mediator.activeApp;
export const getUserId = (state: PageState = now()) => state.user.userID;
export const getServiceHost = (state: PageState = now()) => state.user.serviceHost;
