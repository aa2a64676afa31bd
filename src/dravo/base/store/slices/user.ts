/*
 * Keeps the user's data, empty at first, and merges in what arrives.
 */
import type { UserSection } from '../../../../common/host/mediator/SetupConfig';
import { merge } from '../../../../common/store/slice';
import { pageSlice } from '../pageSlice';

export const user = pageSlice<UserSection>(() => ({}), { SET_USER_INFO: merge });
