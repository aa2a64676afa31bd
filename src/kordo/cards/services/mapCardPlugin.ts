import { Plugin, PluginKey } from 'prosemirror-state';
import { isOwnService } from '../../../common/trust/addresses';
import { receiveMessages } from '../../../common/trust/windowMessages';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { platform } from '../../base/config/platform';
import { editorStore } from '../../base/store/editorStore';
import { openCardLink } from './serviceCardPlugin';

/** A card frames whatever page the note names, and not every page may have the app open something. */
const isMapPage = (origin: string) =>
  /[/.]baidu\.com$/.test(origin) || isOwnService(origin, editorStore.getState().user.serviceHost);

/** Hears what the map pages in the cards ask for. */
export const mapCardPlugin = () =>
  new Plugin({
    key: new PluginKey('baidumap'),
    props: {
      // The mask has opened the map.
      handleReadOnlyClick: (_view, { target }) => target instanceof Element && target.matches('.map-mask'),
    },
    view(view) {
      const isFromMap = ({ source, origin }: MessageEvent) =>
        isMapPage(origin) &&
        [...view.dom.querySelectorAll<HTMLIFrameElement>('iframe#baidumap')].some(
          frame => frame.contentWindow === source,
        );
      const stopListening = receiveMessages(isFromMap, ({ mobileUrl, desktopUrl }) => {
        if (!mobileUrl || !desktopUrl) return;
        openCardLink(String(platform.getIsMobile() ? mobileUrl : desktopUrl));
        analyticsHelper('baidumap_view', 'note_editor_block');
      });
      return { destroy: stopListening };
    },
  });
