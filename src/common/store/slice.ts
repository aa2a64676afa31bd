/** Names what happened, in upper case; most carry what it needs as `payload`. */
export interface StoreAction {
  type: string;
  payload?: unknown;
  [member: string]: unknown;
}

/** An action whose type and payload the compiler knows. */
export type Action<Type extends string = string, Payload = unknown> = { type: Type; payload: Payload };

export function action<Type extends string>(type: Type): Action<Type, undefined>;
export function action<Type extends string, const Payload>(
  type: Type,
  payload: Payload,
): Action<Type, Payload>;
export function action(type: string, payload?: unknown): Action {
  return { type, payload };
}

/** The actions that the creators in a module make. */
export type ActionsMadeBy<Module> = {
  [Name in keyof Module]: Module[Name] extends (...args: never[]) => infer Made
    ? Extract<Made, Action>
    : never;
}[keyof Module];

/** The actions of a table of payloads by type. */
export type ActionsOf<Payloads> = {
  [Type in keyof Payloads & string]: Action<Type, Payloads[Type]>;
}[keyof Payloads & string];

/** A function in place of an action: runs at once with the store and hands back its own result. */
export type DeferredAction<Result = void, State = unknown> = (
  dispatch: StoreDispatch<State>,
  getState: () => State,
) => Result;

export interface StoreDispatch<State = unknown, Known extends StoreAction = StoreAction> {
  <Result>(action: DeferredAction<Result, State>): Result;
  /** The state is new when this returns; the promise gives the action, or nothing when it failed. */
  (action: Known): Promise<StoreAction | undefined>;
}

export type Reducer<State> = (state: State | undefined, action: StoreAction) => State;

type Handler<State, Payload, Whole> = (state: State, payload: Payload, action: Whole) => State;

/** By action type. Where the store's actions aren't known, each handler says which payload it takes. */
export type Handlers<State, Known extends StoreAction> = string extends Known['type']
  ? { [type: string]: Handler<State, never, StoreAction> }
  : { [One in Known as One['type']]?: Handler<State, One['payload'], One> };

/** A reducer that knows the actions in `handlers` and returns the very same state for any other. */
export function sliceReducer<State, Known extends StoreAction = StoreAction>(
  initial: () => State,
  handlers: Handlers<NoInfer<State>, Known>,
): Reducer<State> {
  const byType = new Map(Object.entries(handlers as Record<string, Handler<State, unknown, StoreAction>>));
  return (state = initial(), action) => {
    const handler = byType.get(action.type);
    return handler ? handler(state, action.payload, action) : state;
  };
}

/** Makes the slices of a store whose actions are known. */
export const sliceMaker =
  <Known extends StoreAction>() =>
  <State>(initial: () => State, handlers: Handlers<NoInfer<State>, Known>): Reducer<State> =>
    sliceReducer<State, Known>(initial, handlers);

/** Lays the payload's members over the state, one level deep. What changes nothing is no change to those who follow it. */
export function merge<State extends object>(state: State, payload?: Partial<NoInfer<State>>): State {
  const given = payload as Partial<State>;
  for (const member in given) {
    if (!Object.is(state[member], given[member])) return { ...state, ...payload };
  }
  return state;
}

/** Makes the payload the whole state. */
export function replace<State>(_state: State, payload: NoInfer<State>): State {
  return payload;
}

/** Sets one member to the payload. */
export function set<Member extends string>(member: Member) {
  return <State extends { [name in Member]?: unknown }>(state: State, payload: State[Member]): State =>
    Object.is(state[member], payload) ? state : { ...state, [member]: payload };
}

/** A copy without the entry `key`. */
export function without<Value>(entries: Record<string, Value>, key: string): Record<string, Value> {
  const { [key]: _gone, ...rest } = entries;
  return rest;
}
