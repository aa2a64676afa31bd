/*
 * Starts the media page: installs the window-wide handlers, optionally loads development helpers,
 * and then renders the app into the `root` element. The steps run in sequence, and rendering waits
 * for the dynamic imports.
 */
import { createRoot } from 'react-dom/client';
import { endWordsWithFocus } from '../common/dom/endWordsWithFocus';
import { refuseStrayDrops } from '../common/dom/refuseStrayDrops';
import { localStore } from '../common/storage/localStore';
import './page.css';
import { MediaPageApp } from './views/MediaPageApp';
import { recordResizes } from './windowResizes';

async function start(): Promise<void> {
  if (localStore.getItem('debugConsole') === 'true') (await import('./debugConsole')).showDebugConsole();
  recordResizes();
  refuseStrayDrops();
  endWordsWithFocus();
  // The audio element is looked up when the page is left, since React has not yet created it here.
  window.addEventListener('beforeunload', () => document.querySelector('audio')?.pause());
  const isSimulated = localStore.getItem('env') === 'dev' && localStore.getItem('autoSetup') === 'true';
  const development = isSimulated ? await import('./developmentHost') : undefined;
  // The host is installed before the first render, so the components find it in place from the
  // start.
  development?.installHost();
  const onReady = localStore.getItem('page') === 'simpleNote' ? development?.openSimpleNote : undefined;
  createRoot(document.getElementById('root')!).render(<MediaPageApp onReady={onReady} />);
}

void start();
