import '../../common/ui/tokens.css';
import './page.css';
import { MindMapPage } from './MindMapPage';

const page = new MindMapPage();
const host = globalThis as unknown as {
  VQ: MindMapPage;
  noteEditor?: { onMindmapViewLoaded?: () => void };
};
host.VQ = page;
host.noteEditor?.onMindmapViewLoaded?.();
