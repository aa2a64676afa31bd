import '../../common/ui/tokens.css';
import './page.css';
import { endWordsWithFocus } from '../../common/dom/endWordsWithFocus';
import { keepDoubleClicks } from '../../common/dom/keepDoubleClicks';
import { refuseStrayDrops } from '../../common/dom/refuseStrayDrops';
import { tapsPlaceCaret } from '../../common/dom/tapsPlaceCaret';
import { cores } from './cores';
import { MindMapPage } from './MindMapPage';

// Most notes are shown as a map: it loads while the host gets the note ready.
// Should that fail, the setup tries again and says so.
cores.mindmap?.().catch(() => {});

refuseStrayDrops();
keepDoubleClicks();
endWordsWithFocus();
tapsPlaceCaret();
const page = new MindMapPage();
const host = globalThis as unknown as {
  VQ: MindMapPage;
  noteEditor?: { onMindmapViewLoaded?: () => void };
};
host.VQ = page;
host.noteEditor?.onMindmapViewLoaded?.();
