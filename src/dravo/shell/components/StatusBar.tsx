/*
 * Draws a collapsible line for debugging, with a checkbox for each feature and a button for each
 * action that is present. The status comes from the store.
 */
import { renderStatusBar } from '../../base/store/ComponentManager';
import { isDebugEnabled } from '../../base/store/dravoStoreSelectors';
import { useStoreValue } from '../../base/store/useStoreValue';

const states = ['dirty', 'focus', 'readonly'] as const;

/** For developers: the editor's version and state, and its switches. */
export function StatusBar() {
  // Selecting null while debugging is off puts both cases, switched off and no status, under the
  // one check below.
  const status = useStoreValue(state => (isDebugEnabled(state) ? state.statusbar : null));
  if (!status) return null;
  const actions = Object.entries(status.actions).filter(([, action]) => action);
  return (
    <details className="vq-status-bar">
      <summary>{[status.version, ...states.filter(name => status[name])].join(' · ')}</summary>
      {status.features.map(feature => (
        <label key={feature.name}>
          <input
            type="checkbox"
            checked={feature.checked}
            onChange={({ target }) => {
              feature.handler(target.checked);
              // The checkbox shows feature.checked and not the click itself, so the status is
              // rendered again after the handler has run.
              renderStatusBar(status);
            }}
          />
          {feature.name}
        </label>
      ))}
      {actions.map(([name, action]) => (
        <button key={name} type="button" onClick={() => action?.()}>
          {name}
        </button>
      ))}
    </details>
  );
}
