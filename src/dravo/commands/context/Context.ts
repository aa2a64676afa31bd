/*
 * Fills a panel at the end of the page body with cards, and if wanted a first-launch notice, from
 * data that comes with the context command. The panel and two flags live in the module, so all
 * instances share them and they survive the editor. The command makes the panel once, sets its
 * visibility, fills it if there are items and then checks whether a card is on screen, to tell the
 * page. Scrolling, resizing and folding repeat that check. If nothing was told within 1.5 seconds
 * of a visible, expanded filling, a popup points at the first card.
 */
import type { NoteLife } from '../../../common/note/NoteLife';
import { pageCommands } from '../../base/host/pageCommands';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { type ContextCard, createCard } from './createCard';
import { createPopup } from './createPopup';
import { inlinePart, isNothing, isOnScreen, keepFocus, opens, part } from './elements';
import './context.css';

interface FirstLaunchInfo {
  headline?: string;
  subHeadline?: string;
  learnMoreLinkLabel?: string;
  dismissButtonLabel?: string;
}

interface ContextValue {
  visible?: boolean;
  expanded?: boolean;
  hideIndicatorLabelWhenExpanded?: string;
  hideIndicatorLabelWhenCollapsed?: string;
  chatButtonLabel?: string;
  shareButtonLabel?: string;
  items?: ContextCard[];
  contextSectionLabel?: string;
  firstLaunchInfo?: FirstLaunchInfo;
  toastNotificationHeaderLabel?: string;
  toastNotificationFooterLabel?: string;
}

const module = 'context';

/** The panel outlives the editor that filled it. */
let panel: HTMLElement | undefined;
/**
 * Reset by each command that brings data, so that the page is told once at most for each, however
 * often the window scrolls.
 */
let isToldOf = false;
/**
 * Stays true once set, so the popup comes at most once in the life of the module, even over
 * several editors.
 */
let hadPopup = false;

function tellVisible(): void {
  // The first card is what counts here, not the panel around it.
  if (isToldOf || !isOnScreen(panel?.querySelector('.vq-context-item') ?? null, 100)) return;
  isToldOf = true;
  pageCommands().notifyAsync('contextVisible', { module });
}

function createPanel(): HTMLElement {
  const created = part('vq-context');
  created.id = 'vq-context';
  // Stays hidden until a command says visible; a value without that field leaves the display as it
  // was.
  created.style.display = 'none';
  keepFocus(created);
  document.body.append(created);
  for (const name of ['scroll', 'resize']) window.addEventListener(name, tellVisible);
  return created;
}

function firstLaunch(info: FirstLaunchInfo = {}): HTMLElement | null {
  const { headline, subHeadline, learnMoreLinkLabel, dismissButtonLabel } = info;
  // All four texts are needed, and an empty one counts as missing.
  if (!(headline && subHeadline && learnMoreLinkLabel && dismissButtonLabel)) return null;
  const learnMore = inlinePart('vq-context-fle-learn-more', learnMoreLinkLabel);
  const dismiss = part('vq-context-fle-dismiss-button', dismissButtonLabel);
  const text = inlinePart('vq-context-fle-subheader', `${subHeadline} `);
  const block = part(
    'vq-context-fle-container',
    part('vq-context-fle-header', headline),
    part('vq-context-fle-body', text, learnMore),
    dismiss,
  );
  const link = { module, kind: 'firstLaunch', sharing: false };
  opens(learnMore, { ...link, href: 'learnMore' });
  // Only the element goes: fill still holds it as launch, and folding it later has no effect on
  // the page.
  opens(dismiss, { ...link, href: 'dismiss' }, () => block.remove());
  return block;
}

/** Shows below the note what has to do with it. */
export class Context extends SingleCommand {
  constructor(private readonly life: NoteLife) {
    super('Context', 'context');
  }

  /**
   * The command reports itself as disabled and yet active; execCommand below asks for neither.
   */
  override queryCommandEnabled(): false {
    return false;
  }

  override queryCommandValue(): true {
    return true;
  }

  override execCommand(_: string, value?: ContextValue): false {
    if (!value || isNothing(value)) {
      this.log.warning('Context called without data');
      return false;
    }
    panel ??= createPanel();
    isToldOf = false;
    const { visible, items = [], expanded = false } = value;
    if (visible !== undefined) panel.style.display = visible ? '' : 'none';
    // Without items the old cards stay, so { visible: false } alone hides the panel and a later {
    // visible: true } shows the same cards again.
    if (!items.length) return false;
    this.fill(panel, value, items);
    tellVisible();
    // A value that leaves out visible gets no popup, even if the panel is already shown.
    if (visible && expanded) this.life.setTimeout(() => this.pointAtCards(value), 1500);
    return false;
  }

  private fill(element: HTMLElement, value: ContextValue, items: ContextCard[]): void {
    const { chatButtonLabel: chat = 'Chat', shareButtonLabel: share = 'Share' } = value;
    const indicator = part('');
    const launch = firstLaunch(value.firstLaunchInfo);
    if (launch)
      this.log.warning(
        'The FLE functionality has been merged into the context-info command. Please switch to that API.',
      );
    const cards = part('vq-context-card-holder', ...items.map(card => createCard(card, { chat, share })));
    element.replaceChildren(
      part('vq-context-label', value.contextSectionLabel ?? 'Context'),
      indicator,
      ...(launch ? [launch] : []),
      cards,
    );
    let isOpen = false;
    const open = (opened: boolean) => {
      isOpen = opened;
      indicator.className = opened ? 'vq-context-hide-label' : 'vq-context-show-label';
      const label = opened ? value.hideIndicatorLabelWhenExpanded : value.hideIndicatorLabelWhenCollapsed;
      indicator.textContent = label ?? '';
      // The notice and the cards fold together. An empty display hands the choice back to the
      // style sheet.
      for (const folded of [launch, cards]) if (folded) folded.style.display = opened ? '' : 'none';
    };
    open(Boolean(value.expanded));
    indicator.addEventListener('click', () => {
      // An indicator with no label for the present state does not react to clicks.
      if (!indicator.textContent) return;
      open(!isOpen);
      pageCommands().notifyAsync('contextExpanded', { module, expanded: isOpen });
      // Unfolding may bring the first card on screen without any scrolling.
      tellVisible();
    });
  }

  private pointAtCards(value: ContextValue): void {
    // The reader may have scrolled to the cards during the delay, and then there is nothing left
    // to point at.
    if (isToldOf || hadPopup || !panel || !value.items?.length) return;
    hadPopup = true;
    const { toastNotificationHeaderLabel: header, toastNotificationFooterLabel: footer } = value;
    const popup = createPopup(panel, value.items[0], { header, footer });
    // Unlike the panel, the popup goes when the editor's life ends.
    this.life.onEnd(() => popup.remove());
  }
}
