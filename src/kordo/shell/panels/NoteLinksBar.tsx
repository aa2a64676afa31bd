/*
 * Draws a side bar with the notes linked to and from the current one. The store's link state opens
 * it and supplies the graph; a usable page address puts that graph into a framed page, and
 * otherwise two plain lists are built from it. While mounted, the bar watches the store and closes
 * itself when another side bar takes its place.
 */
import { useEffect, useMemo } from 'react';
import { addressRuns } from '../../../common/trust/addresses';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { LinkPageFrame } from '../../../common/ui/LinkPageFrame';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import {
  type BiDirectionalLinkState,
  foldCommentNavBar,
  hideBiDirectionalLinkPage,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { useStoreValue } from '../../base/store/useStoreValue';
import classes from './panels.module.css';

type Graph = Omit<BiDirectionalLinkState, 'visible'>;

/**
 * A note without an address, or with one that `addressRuns` reports, still appears, but its button
 * is disabled.
 */
function LinkedNotes({ title, notes }: { title: string; notes: NonNullable<Graph['nodes']> }) {
  return (
    <section>
      <h3>{kordoL10n.t(title)}</h3>
      {notes.map(({ nodeGuid, nodeTitle, nodeInternalUrl: href }) => (
        <button
          key={nodeGuid}
          type="button"
          disabled={!href || addressRuns(href)}
          onClick={() => HostNotifier.send('openLink', { href })}
        >
          {nodeTitle || kordoL10n.t('Title')}
        </button>
      ))}
      {!notes.length && <p>{kordoL10n.t('No linked notes')}</p>}
    </section>
  );
}

/** For a host that has no page of its own for the links. */
function LinkList({ currentNodeGuid: here, nodes, edges }: Graph) {
  // Filters the nodes instead of mapping the guids: the order is that of `nodes`, a note linked
  // twice is listed once, and a guid without a node is left out.
  const notesOf = (guids: string[]) => (nodes ?? []).filter(({ nodeGuid }) => guids.includes(nodeGuid));
  const links = edges ?? [];
  // An edge runs from source to destination. With edges A→B and B→C and the current note B, `from`
  // is [A] and `to` is [C].
  const from = links.filter(edge => edge.destinationNodeGuid === here).map(edge => edge.sourceNodeGuid);
  const to = links.filter(edge => edge.sourceNodeGuid === here).map(edge => edge.destinationNodeGuid);
  return (
    <div className={classes.linkList}>
      <LinkedNotes title="Links to this note" notes={notesOf(from)} />
      <LinkedNotes title="Links in this note" notes={notesOf(to)} />
    </div>
  );
}

const close = () => dispatchToStore(hideBiDirectionalLinkPage());

function Bar({ links }: { links: BiDirectionalLinkState }) {
  // Gives a falsy value when the links are disabled, even if an address is set; the list is drawn
  // then.
  const url = useStoreValue(({ noteInformation: note }) => note.biDiEnabled && note.biDiUrl);
  const locale = useStoreValue(state => state.client.locale);
  const darkmode = useStoreValue(storeSelectors.isDarkmodeEnabled);
  // Keeps the same object until `links` changes, so that other redraws don't hand the frame a new
  // graph.
  const graph = useMemo(() => {
    const { visible: _, ...rest } = links;
    return rest;
  }, [links]);

  // The side bars share one place: this one takes it, and leaves it to the next.
  useEffect(() => {
    // Reads the store afresh at each call, since the dispatch and the command below may change the
    // answer.
    const isFree = () => storeSelectors.getAffectLayoutNavBarFolded();
    dispatchToStore(foldCommentNavBar());
    if (!isFree()) getEditorInstance()?.execCommand('tablecontent', false);
    let wasFree = isFree();
    // Only a change from free to taken closes the bar; a place still taken at the start doesn't.
    // `wasFree` is updated before `close` dispatches, so a notification caused by that compares
    // with the new value. The returned function ends the subscription on unmount.
    return editorStore.subscribe(() => {
      const isTaken = wasFree && !isFree();
      wasFree = isFree();
      if (isTaken) close();
    });
  }, []);

  const title = kordoL10n.t('Note Link');
  // The body's top padding is the toolbar's room, set by `keepRoomAtTop`; it is an empty string
  // without a toolbar, hence the 0.
  return (
    <aside
      className={classes.noteLinks}
      style={{ top: document.body.style.paddingTop || 0 }}
      aria-label={title}
    >
      <header>
        <h2>{title}</h2>
        <button type="button" aria-label={kordoL10n.t('ai close')} onClick={close}>
          <Icon icon={commonIcons.close} size={16} />
        </button>
      </header>
      {url && !addressRuns(url) ? (
        <LinkPageFrame
          url={url}
          title={title}
          graph={graph}
          graphConfig={{ locale, darkmode }}
          client={platform.getClient()}
          notify={(name, info) => HostNotifier.send(name, info)}
        />
      ) : (
        <LinkList {...graph} />
      )}
    </aside>
  );
}

/** The notes that link to this one, and those that it links to. */
export function NoteLinksBar() {
  const links = useStoreValue(state => state.biDirectionalLink);
  return links.visible && <Bar links={links} />;
}
