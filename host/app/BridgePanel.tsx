/*
 * Draws the bridge log as a list in which each entry opens to its whole detail. The typed text is
 * the one state kept here; each change renders anew and filters the log again.
 */
import { useState } from 'react';
import { useBridgeLog } from './bridgeLog';

/** Every call and notification as it passes, so that a developer sees the bridge at work. */
export function BridgePanel() {
  const [filter, setFilter] = useState('');
  // Case doesn't count, so "note" finds "openNote". An empty field keeps all, since every name
  // includes the empty text.
  const entries = useBridgeLog().filter(({ name }) => name.toLowerCase().includes(filter.toLowerCase()));
  return (
    <section className="bridge" aria-label="Bridge">
      <input
        type="search"
        value={filter}
        placeholder="Filter calls and notifications"
        aria-label="Filter calls and notifications"
        onChange={event => setFilter(event.target.value)}
      />
      <ol>
        {entries.map(({ id, time, direction, name, detail }) => (
          <li key={id} className={direction === '→' ? 'call' : 'notification'}>
            <details>
              <summary>
                <span>{direction}</span> <b>{name}</b> <time>{time}</time>
                <span className="excerpt">{detail.slice(0, 120)}</span>
              </summary>
              <pre>{detail}</pre>
            </details>
          </li>
        ))}
      </ol>
    </section>
  );
}
