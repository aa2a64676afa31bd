import { getLogger } from '../../../common/log/loggers';
import { createPageStore } from '../../../common/store/createPageStore';
import { type Reducer, replace, sliceReducer } from '../../../common/store/slice';
import { biDirectionalLink } from './slices/biDirectionalLink';
import { client } from './slices/client';
import { components } from './slices/components';
import { highlightBar } from './slices/highlightBar';
import { mediator } from './slices/mediator';
import { placeholder } from './slices/placeholder';
import { toast } from './slices/toast';
import { user } from './slices/user';

export const RESET_STORE = 'RESET_STORE';

/** A slice whose state is what its one action brings. */
const whole = <State>(type: string, initial: State): Reducer<State> =>
  sliceReducer(() => initial, { [type]: replace });

const slices = {
  toast,
  mediator,
  client,
  comments: whole<object | null>('SET_COMMENT_STATE', null),
  bookCover: whole<object | null>('SET_BOOK_COVER', null),
  placeholder,
  statusbar: whole<object | null>('SET_STATUSBAR_STATE', null),
  tasks: whole<object | null>('SET_TASKS_STATE', null),
  templateDialog: whole<object | null>('SET_TEMPLATE_DIALOG_STATE', null),
  user,
  awareness: whole<object>('SET_AWARENESS_DATA', {}),
  components,
  highlightBar,
  biDirectionalLink,
};

/** Every slice starts again when the store is reset. */
const resettable = <State>(reducer: Reducer<State>): Reducer<State> => {
  return (state, action) => reducer(action.type === RESET_STORE ? undefined : state, action);
};

const resettableSlices = Object.fromEntries(
  Object.entries(slices).map(([name, slice]) => [name, resettable(slice as Reducer<any>)]),
) as typeof slices;

/** What the page's panels, menus and popovers show. */
export const store = createPageStore(resettableSlices, error => getLogger().error(error));

export type PageState = ReturnType<typeof store.getState>;

export const { dispatch } = store;
