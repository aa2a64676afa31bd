import { createRoot } from 'react-dom/client';
import './page.css';
import { isDevEnvironment } from '../../base/utils/buildFlags';
import { MediaPageApp } from './views/MediaPageApp';
import { recordResizes } from './windowResizes';

const stored = (name: string) => {
  try {
    return localStorage.getItem(name);
  } catch {
    return null;
  }
};

async function start(): Promise<void> {
  recordResizes();
  window.addEventListener('beforeunload', () => document.querySelector('audio')?.pause());
  const isSimulated = isDevEnvironment && stored('env') === 'dev' && stored('autoSetup') === 'true';
  const development = isSimulated ? await import('./developmentHost') : undefined;
  development?.installHost();
  const onReady = stored('page') === 'simpleNote' ? development?.openSimpleNote : undefined;
  createRoot(document.getElementById('root')!).render(<MediaPageApp onReady={onReady} />);
}

void start();
