import { type ActionsMadeBy, sliceMaker } from '../../../common/store/slice';
import type * as actions from './actions';

/** All that can be dispatched. */
export type PageAction = ActionsMadeBy<typeof actions>;

/** A handler gets the payload that the action's creator gives. */
export const pageSlice = sliceMaker<PageAction>();
