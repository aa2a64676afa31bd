import { noteLives } from '../base/editor/noteLives';

/** A piece of the interface whose script is fetched when it is first wanted. */
export function onFirstUse<Module>(load: () => Promise<Module>) {
  let loaded: Module | undefined;
  /** Runs at once when the script is there, and never when the note has gone before it came. */
  const use = (run: (module: Module) => void): void => {
    if (loaded) run(loaded);
    else
      void noteLives.current.inTime(load()).then(module => {
        loaded = module;
        run(module);
      });
  };
  return {
    use,
    /** The module if it is there; else `retry` hears when it is. */
    get(retry: () => void): Module | undefined {
      if (!loaded) use(retry);
      return loaded;
    },
  };
}
