/*
 * Holds the account data that the editor works with, sign-in tokens included. Updates are partial
 * and merged, so they may arrive in several steps. Until then the strings are empty, both ids are
 * -1 and the account type is `unknown`, so readers must expect these values.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

/** The signed-in user. */
export interface UserState {
  displayName: string;
  serviceHost: string;
  authToken: string;
  avatar: string;
  formalName: string;
  shardID: string;
  email: string;
  userID: number;
  accountType: string;
  isBusiness: boolean;
  businessID: number;
  /** For the templates of a team. */
  businessAuthToken?: string;
  isBusinessAdmin?: number;
}

export const SET_USER_INFO = 'SET_USER_INFO';
export const setUserInfo = (payload: Partial<UserState>) => action(SET_USER_INFO, payload);

const initialState: UserState = {
  displayName: '',
  serviceHost: '',
  authToken: '',
  avatar: '',
  formalName: '',
  shardID: '',
  email: '',
  userID: -1,
  accountType: 'unknown',
  isBusiness: false,
  businessID: -1,
};

export const user: Reducer<UserState> = editorSlice(() => initialState, { [SET_USER_INFO]: merge });
