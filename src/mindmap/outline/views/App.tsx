/*
 * Mounts the outline on the shared store and fits the page around it to theme and platform. `App`
 * provides the store, from which `Layout` reads platform, theme, margin and whether the outline is
 * read-only. Layout effects put classes and data attributes on elements outside React's tree and
 * take them back on cleanup. The edition supplies the tools and tells whether the outline stands
 * alone.
 */
import { useLayoutEffect, useState } from 'react';
import { Provider, useSelector } from 'react-redux';
import { PLATFORM } from '../../base/pageConstants';
import { isMobile } from '../../base/platform';
import { NodeIconSelector } from '../chrome/NodeIconSelector';
import type { Edition } from '../Edition';
import { treeContainer } from '../nodeElements';
import { appStore } from '../store/appStore';
import { isDarkTheme } from '../themeFor';
import { Tree } from './Tree';
import '../theme.css';
import './rows.css';
import '../outline.css';
import './item.css';
import '../chrome/chrome.css';
import {
  DARK_THEME_OUTLINE_CLASSNAME,
  LIGHT_THEME_OUTLINE_CLASSNAME,
  OUTLINE_CLASS_PREFIX,
} from '../constants';
import { marginSelector, platformSelector, readonlySelector, themeSelector } from '../store/selectors';

function Layout({ edition }: { edition: Edition }) {
  const platform = useSelector(platformSelector);
  const theme = useSelector(themeSelector);
  const { top } = useSelector(marginSelector);

  // The look at the time of opening: later changes of the theme leave these classes alone.
  useLayoutEffect(() => {
    // The container and classes are held for the cleanup, which so removes exactly what was added,
    // whatever the theme is by then.
    const container = treeContainer();
    const { theme: first } = appStore.getState();
    const classes = [
      OUTLINE_CLASS_PREFIX,
      isDarkTheme(first) ? DARK_THEME_OUTLINE_CLASSNAME : LIGHT_THEME_OUTLINE_CLASSNAME,
    ];
    container?.classList.add(...classes);
    return () => container?.classList.remove(...classes);
  }, []);
  // The body gets the exact theme and the root element only its brightness: `mobileDark` stays
  // `mobileDark` on the body and becomes `dark` on the root.
  useLayoutEffect(() => {
    document.body.dataset.outlineTheme = theme;
    document.documentElement.dataset.theme = isDarkTheme(theme) ? 'dark' : 'light';
    return () => {
      delete document.body.dataset.outlineTheme;
    };
  }, [theme]);

  useLayoutEffect(() => {
    const { classList } = document.documentElement;
    classList.toggle('iosFixed', platform === PLATFORM.IOS);
    return () => classList.remove('iosFixed');
  }, [platform]);

  const { isStandalone } = edition;
  const onPhone = isMobile(platform);
  const isWritable = !useSelector(readonlySelector);
  // The tools hide by themselves during a search.
  const [wasWritable, setWritable] = useState(isWritable);
  // Set while rendering, so React renders again at once. `wasWritable` is then true, which ends
  // the repetition, and it stays true when the outline turns read-only later.
  if (isWritable && !wasWritable) setWritable(true);
  // Phones get no tools, and the web platform gets them only when the outline stands alone.
  const hasChrome = !onPhone && (isStandalone || platform !== PLATFORM.WEB) && wasWritable;
  // On a phone a top margin of 20 is kept as 20, or becomes 30 when the outline stands alone.
  return (
    <div
      className={`outline__app outline__app--${onPhone ? 'phone' : platform || 'web'}${isStandalone ? ' outline__app--standalone' : ''}`}
      style={onPhone ? { marginTop: isStandalone ? top + 10 : top } : undefined}
    >
      {hasChrome && <edition.Tools />}
      <Tree edition={edition} />
      {onPhone && !isStandalone && <NodeIconSelector />}
    </div>
  );
}

export function App({ edition }: { edition: Edition }) {
  return (
    <Provider store={appStore}>
      <Layout edition={edition} />
    </Provider>
  );
}
