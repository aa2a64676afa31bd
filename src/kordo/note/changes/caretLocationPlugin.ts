/*
 * Keeps the window coordinates of a drop until the dropped resources arrive or the editor gets the
 * focus. A transaction with coordinates under the plugin's key puts them in its state; the view's
 * update then turns them into two kept ranges on the view, one at the drop and one over the
 * selection, and copies the coordinates to the store.
 */
import { Plugin } from 'prosemirror-state';
import { keepRange } from '../../base/document/keptRanges';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { bringsDropped } from '../../base/editor/sharedMetas';
import type { ResourceView } from '../../base/resources/resourceInsertion';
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
      update(view: ResourceView, before) {
        const { coords } = key.getState(view.state)!;
        // Compared by identity: a second drop on the same spot is a new object and renews both
        // ranges, while ordinary updates leave them alone.
        if (coords === key.getState(before)?.coords) return;
        view.dropPlace?.drop();
        view.caretAtDrop?.drop();
        // The answer may come late: by then the note may be scrolled, or have other lines.
        const at = coords && view.posAtCoords({ left: coords.x, top: coords.y });
        // Where no text position lies under the point, both ranges stay undefined, though the
        // store still gets the coordinates.
        view.dropPlace = at ? keepRange(view, at.pos) : undefined;
        const { from, to } = view.state.selection;
        view.caretAtDrop = at ? keepRange(view, from, to) : undefined;
        dispatchToStore(setDropCoordinates(coords));
      },
      destroy: () => dispatchToStore(setDropCoordinates(null)),
    }),
  });
