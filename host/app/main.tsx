/*
 * Renders the app into `root`, once polyfills and styles are loaded.
 */
import '../../src/common/polyfills';
import '../../src/common/ui/tokens.css';
import './host.css';
import { createRoot } from 'react-dom/client';
import { App } from './App';

createRoot(document.getElementById('root') as HTMLElement).render(<App />);
