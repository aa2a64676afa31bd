import { localStore } from '../../common/storage/localStore';
import '../../common/ui/tokens.css';
import './gallery.css';
import { createRoot } from 'react-dom/client';
import { refuseStrayDrops } from '../../common/dom/refuseStrayDrops';
import { setupLoggers } from '../../common/log/loggers';
import { GalleryApp } from './GalleryApp';

// The embedded manager opens on the user's own templates: the gallery itself shows the others.
localStore.setItem('lastActiveTemplateListType', 'my-templates');
setupLoggers({ rootName: 'brimPattern' });
refuseStrayDrops();
createRoot(document.getElementById('root')!).render(<GalleryApp />);
