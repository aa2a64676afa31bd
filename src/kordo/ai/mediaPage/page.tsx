/*
 * Starts the media page. The resize recording and the unload handler are set up first, then a
 * simulated host is loaded and installed if one is wanted, and only after that is the app
 * rendered, so the host is in place before the first render.
 */
import { createRoot } from 'react-dom/client';
import { localStore } from '../../../common/storage/localStore';
import './page.css';
import { isDevEnvironment } from '../../base/utils/buildFlags';
import { MediaPageApp } from './views/MediaPageApp';
import { recordResizes } from './windowResizes';

async function start(): Promise<void> {
  recordResizes();
  window.addEventListener('beforeunload', () => document.querySelector('audio')?.pause());
  const isSimulated =
    isDevEnvironment && localStore.getItem('env') === 'dev' && localStore.getItem('autoSetup') === 'true';
  // Imported on demand and awaited; otherwise it stays undefined, and the optional calls below do
  // nothing.
  const development = isSimulated ? await import('./developmentHost') : undefined;
  development?.installHost();
  const onReady = localStore.getItem('page') === 'simpleNote' ? development?.openSimpleNote : undefined;
  createRoot(document.getElementById('root')!).render(<MediaPageApp onReady={onReady} />);
}

void start();
