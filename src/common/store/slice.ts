/** Names what happened, in upper case; most carry what it needs as `payload`. */
export interface StoreAction {
  type: string;
  payload?: any;
  [member: string]: unknown;
}

/** A function in place of an action: runs at once with the store and hands back its own result. */
export type DeferredAction<Result = void, State = any> = (
  dispatch: StoreDispatch<State>,
  getState: () => State,
) => Result;

export interface StoreDispatch<State = any> {
  <Result>(action: DeferredAction<Result, State>): Result;
  /** The state is new when this returns; the promise gives the action, or nothing when it failed. */
  (action: StoreAction): Promise<StoreAction | undefined>;
}

export type Reducer<State> = (state: State | undefined, action: StoreAction) => State;

type Handler<State> = (state: State, payload: any, action: StoreAction) => State;

/** A reducer that knows the actions in `handlers` and returns the very same state for any other. */
export function sliceReducer<State>(
  initial: () => State,
  handlers: { [type: string]: Handler<State> },
): Reducer<State> {
  const byType = new Map(Object.entries(handlers));
  return (state = initial(), action) => {
    const handler = byType.get(action.type);
    return handler ? handler(state, action.payload, action) : state;
  };
}

/** Lays the payload's members over the state, one level deep. What changes nothing is no change to those who follow it. */
export function merge<State extends object>(state: State, payload: Partial<State>): State {
  for (const member in payload) {
    if (!Object.is(state[member], payload[member])) return { ...state, ...payload };
  }
  return state;
}

/** Makes the payload the whole state. */
export function replace<State>(_state: State, payload: State): State {
  return payload;
}

/** Sets one member to the payload. */
export function set<State extends object>(member: keyof State): Handler<State> {
  return (state, payload) => merge(state, { [member]: payload } as Partial<State>);
}

/** A copy without the entry `key`. */
export function without<Value>(entries: Record<string, Value>, key: string): Record<string, Value> {
  const { [key]: _gone, ...rest } = entries;
  return rest;
}
