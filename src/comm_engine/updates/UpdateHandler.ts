import type { EngineState } from '../state/EngineState';

/** Tells the host what follows from the model; called once after every action. */
export interface UpdateHandler {
  onUpdate(previousState: EngineState, newState: EngineState): void;
}
