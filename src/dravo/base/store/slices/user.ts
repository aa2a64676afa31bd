import type { UserSection } from '../../../../common/host/mediator/SetupConfig';
import { merge, sliceReducer } from '../../../../common/store/slice';

export const user = sliceReducer<UserSection>(() => ({}), { SET_USER_INFO: merge });
