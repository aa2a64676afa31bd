/*
 * Draws the button that opens the note link panel. A store subscription keeps the last graph in
 * `graph`, and a click hands it back to the store through `showBidirectional`.
 */
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { withEditor } from '../../base/components/withEditor';
import type { Editor } from '../../base/editor/Editor';
import { loc } from '../../base/l10n/loc';
import { showBidirectional } from '../../base/store/ComponentManager';
import { store } from '../../base/store/pageStore';
import type { NavbarState } from '../../base/store/slices/navBar';

const links = defineIcon(
  'icon-chain-links',
  '<path d="M10.500 13.500a3.500 3.500 0 005 0l3-3a3.500 3.500 0 00-5-5l-1 1M13.500 10.500a3.500 3.500 0 00-5 0l-3 3a3.500 3.500 0 005 5l1-1"/>',
);

/** Folding drops the graph from the store; the host isn't asked for it again. */
let graph = {};
// Subscribed when the module loads, so a graph is kept even if it arrives while the bar isn't
// drawn.
store.subscribe(() => {
  const { visible: _, ...fields } = store.getState().biDirectionalLink;
  // `{ visible: false }` leaves no fields, and the kept graph stays; `{ visible: true, nodes: [1]
  // }` replaces it with `{ nodes: [1] }`.
  if (Object.keys(fields).length) graph = fields;
});

/**
 * Preventing the default on mouse down keeps the focus, and with it the caret, in the note.
 */
const Navbar = withEditor(function Navbar({ editor }: { editor?: Editor | null }) {
  if (!editor?.config.biDiEnabled) return null;
  return (
    <nav className="vq-navbar">
      <button
        type="button"
        className="bidirectional"
        title={loc.t('Note Link')}
        aria-label={loc.t('Note Link')}
        onMouseDown={event => event.preventDefault()}
        onClick={() => showBidirectional(graph)}
      >
        <Icon icon={links} />
      </button>
    </nav>
  );
});

/** The way to the panels beside the note. */
export function NavbarContainer({ biDiVisible }: NavbarState) {
  return <div className="navbarcontainer">{biDiVisible && <Navbar />}</div>;
}
