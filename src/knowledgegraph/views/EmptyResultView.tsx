/*
 * Tells the user that the current settings leave no note to show, and offers a help article. The
 * button doesn't navigate by itself: it passes the address on in an `openLink` notification.
 */
import { GraphType } from '../base/graphTypes';
import { desktopHelpArticle, mobileHelpArticle } from '../base/helpArticles';
import { notify } from '../base/notify';
import { texts } from '../texts/texts';
import { NothingFound } from './illustrations';
import { StatusView } from './StatusView';

/** The graph has notes, but none that the settings let through. */
export function EmptyResultView({ type }: { type: GraphType }) {
  // Only `Knowledge` gets the desktop article; other types get the mobile one.
  const href = type === GraphType.Knowledge ? desktopHelpArticle : mobileHelpArticle;
  return (
    <StatusView
      picture={<NothingFound />}
      text={[texts.t('Common.empty.desc.part1'), texts.t('Common.empty.desc.part2')]}
      button={texts.t('Common.empty.btn')}
      onClick={() => notify('openLink', { href })}
    />
  );
}
