import { useEffect, useLayoutEffect, useState } from 'react';
import { useSelector } from 'react-redux';
import { PLATFORM } from '../../base/pageConstants';
import { isMobile } from '../../base/platform';
import { NodeIconSelector } from '../chrome/NodeIconSelector';
import { TREE_CONTAINER_ID } from '../constants';
import type { Edition } from '../Edition';
import { appStore } from '../store/appStore';
import type { OutlineState } from '../store/OutlineState';
import { toolbarStatusOf } from '../store/toolbarStatus';
import { Tree } from './Tree';
import '../theme.css';
import '../outline.css';
import './item.css';
import '../chrome/chrome.css';

/** A new document opens with its central topic being written: the host shows the tools for it. */
function reportNewDocument(): void {
  const state = appStore.getState();
  const { data, eventManager } = state;
  if (!data.initCreated) return;
  const status = { ...toolbarStatusOf(state, data.id), undo: false, redo: false };
  eventManager?.dispatch('toolbarStatus', { ...status, relatedUrl: data.relatedUrl });
  eventManager?.dispatch('nodeClicked', { id: data.id });
}

export function App({ edition }: { edition: Edition }) {
  const platform = useSelector((state: OutlineState) => state.platform);
  const theme = useSelector((state: OutlineState) => state.theme);
  const { top } = useSelector((state: OutlineState) => state.margin);

  useEffect(reportNewDocument, []);
  // The look at the time of opening: later changes of the theme leave these classes alone.
  useLayoutEffect(() => {
    const container = document.getElementById(TREE_CONTAINER_ID);
    const { theme: first } = appStore.getState();
    const classes = ['outline', first === 'light' ? 'outline--light' : 'outline--dark'];
    container?.classList.add(...classes);
    return () => container?.classList.remove(...classes);
  }, []);
  useLayoutEffect(() => {
    document.body.dataset.outlineTheme = theme;
    document.documentElement.dataset.theme = theme === 'light' ? 'light' : 'dark';
    return () => {
      delete document.body.dataset.outlineTheme;
    };
  }, [theme]);

  const onPhone = isMobile(platform);
  const [wasWritable] = useState(() => !appStore.getState().readonly);
  const hasChrome = !onPhone && platform !== PLATFORM.WEB && wasWritable;
  return (
    <div
      className={`outline__app outline__app--${onPhone ? 'phone' : platform || 'web'}`}
      style={onPhone ? { marginTop: top } : undefined}
    >
      {hasChrome && <edition.Tools />}
      <Tree edition={edition} />
      {onPhone && <NodeIconSelector />}
    </div>
  );
}
