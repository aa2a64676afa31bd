import { Plugin } from 'prosemirror-state';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { bringsDropped } from '../../base/editor/sharedMetas';
import { setDropCoordinates } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';

interface CaretLocation {
  /** Of the window. */
  coords: { x: number; y: number } | null;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    caretLocation: CaretLocation;
  }
}

const key = pluginKeys.caretLocation;

/** Remembers where files were dropped: the host answers with resources that belong there. */
export const caretLocationPlugin = () =>
  new Plugin<CaretLocation>({
    key,
    state: {
      init: () => ({ coords: null }),
      apply(tr, location) {
        const dropped: CaretLocation | undefined = tr.getMeta(key);
        if (dropped) return dropped;
        return bringsDropped(tr) && location.coords ? { coords: null } : location;
      },
    },
    props: {
      handleDOMEvents: {
        focus(view) {
          if (key.getState(view.state)?.coords) view.dispatch(view.state.tr.setMeta(key, { coords: null }));
          return false;
        },
      },
    },
    view: () => ({
      update({ state }, before) {
        const { coords } = key.getState(state)!;
        if (coords !== key.getState(before)?.coords) dispatchToStore(setDropCoordinates(coords));
      },
      destroy: () => dispatchToStore(setDropCoordinates(null)),
    }),
  });
