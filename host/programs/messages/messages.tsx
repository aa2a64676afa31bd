/*
 * Draws a home screen around a hidden frame in which the message engine runs. The engine's calls
 * arrive through onCall and go to one shared host, whose view the screen subscribes to. Buttons
 * and links go back to that host, so the screen itself holds nothing of the messages. Loading the
 * frame opens the host, and giving the frame a new key starts the engine afresh.
 */
import { useState, useSyncExternalStore } from 'react';
import { CommEnginePlacement } from '../../../src/comm_engine/records/CommunicationEngineTypes';
import type { HostContext, HostProgram } from '../program';
import { MessageHost } from './MessageHost';
import styles from './messages.module.css';

/**
 * Outside the component, because onCall and the screen must reach the same host, and its state
 * must outlast a render.
 */
const messageHost = new MessageHost();

/**
 * Gives both the order of the buttons and the look of a shown message, found by its placement.
 */
const places = [
  { placement: CommEnginePlacement.BANNER, name: 'Banner', style: styles.banner },
  { placement: CommEnginePlacement.CARD, name: 'Card', style: styles.card },
  { placement: CommEnginePlacement.FULLSCREEN, name: 'Full screen', style: styles.fullscreen },
];

/** The message in its place. Nothing in it runs, and its links go to the host. */
function ShownMessage({ html, name, style }: { html: string; name: string; style: string }) {
  // Attached on each load, since new HTML brings a new document without the listener. The frame's
  // allow-same-origin is what makes that document reachable from here.
  const interceptLinks = (event: React.SyntheticEvent<HTMLIFrameElement>) =>
    event.currentTarget.contentDocument?.addEventListener('click', click => {
      // The click may land on an element inside the link, so the nearest enclosing one is sought.
      const link = (click.target as Element).closest('a');
      if (!link) return;
      // Keeps the frame from leaving the message for the link's address.
      click.preventDefault();
      messageHost.follow(link.href);
    });
  return (
    <section className={style} aria-label={name}>
      <iframe title="Message" sandbox="allow-same-origin" srcDoc={html} onLoad={interceptLinks} />
      <button type="button" aria-label="Dismiss" onClick={() => messageHost.dismiss()}>
        ✕
      </button>
    </section>
  );
}

/** The app's home screen, with a place for each kind of message. The engine's own page has no looks. */
function Home({ host: { settings } }: { host: HostContext }) {
  // The snapshot has to be the same object until something changes, which holds because the host
  // replaces its view only in an update.
  const { available, shown } = useSyncExternalStore(messageHost.subscribe, () => messageHost.view);
  // Serves as the engine frame's key: going from 0 to 1 discards the old frame and mounts another,
  // whose load opens the host again.
  const [device, setDevice] = useState(0);
  const place = places.find(({ placement }) => placement === shown?.placement);
  return (
    <div className={styles.home}>
      <iframe
        key={device}
        hidden
        title="Message engine"
        src="/pages/comm_engine/index.html"
        onLoad={event => messageHost.open(event.currentTarget.contentWindow as Window, settings)}
      />
      {shown && place && <ShownMessage html={shown.html ?? ''} name={place.name} style={place.style} />}
      <div className={styles.controls}>
        <p>The message engine decides which message the app shows. Ask it for one:</p>
        {places.map(({ placement, name }) => (
          <button
            key={name}
            type="button"
            disabled={Boolean(shown) || !available.includes(placement)}
            onClick={() => messageHost.request(placement)}
          >
            {name}
          </button>
        ))}
        <button
          type="button"
          onClick={() => {
            // Must precede the new frame, or its engine would be initialized with the old saved
            // state.
            messageHost.forget();
            setDevice(device + 1);
          }}
        >
          Start over as a new device
        </button>
      </div>
    </div>
  );
}

export const messages: HostProgram = {
  id: 'messages',
  name: 'Messages',
  showsNote: false,
  hostObjects: { commsEngine: ['handlePageEvent'] },
  // One object with one method is offered, so neither name needs checking and the first argument
  // is the whole message.
  onCall: (_object, _method, [message]) => messageHost.receive(message),
  View: Home,
};
