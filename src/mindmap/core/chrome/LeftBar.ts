/*
 * Builds a column of tool buttons from a list of items and turns clicks into calls on the layout's
 * changes, handler and template. An item either acts at once or opens a box of choices beside its
 * button; the box is built anew at each opening, so it shows the current state. At most one box is
 * open, because opening goes through closeBoxes first, which also ends the listening for Escape.
 * Whether a button is enabled is worked out only in enableItems, so that has to be called after
 * the selection, the history or canWrite changes.
 */
import type { Untie } from '../../../common/note/NoteLife';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { announceAI } from '../../base/guide/announceAI';
import { createIconSelector } from '../../base/icons/iconSelector';
import { closeByEscape } from '../../base/ui/closeByEscape';
import { element, iconButton, iconElement } from '../../base/ui/element';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { HISTORY_ACTION_TYPE } from '../history/historyTypes';
import { i18n } from '../i18n';
import { NODE_PATH_TYPE, TREE_DIRECTION } from '../layoutConstants';
import type { TreeLayout } from '../TreeLayout';
import { lightTheme } from '../themes/baseThemes';
import { TREE_THEMES, themeOf } from '../themes/themes';

const id = 'mindmap__zentova-toolbar';

/**
 * One choice in a box. Its name becomes part of the button's id, just as an item's does, so the
 * two must not share a name: toggleModal finds its button by that id.
 */
interface Entry {
  name: string;
  icon: IconSymbol;
  i18nKey: string;
  run: () => void;
  isChosen?: () => boolean;
}

/**
 * Has either run or box. Where there is a box, run is never called, as the click goes to
 * toggleModal.
 */
interface Item {
  name: string;
  icon: IconSymbol;
  i18nKey: string;
  /** Names the item among those that the selection enables. */
  className: string;
  isEnabled?: () => boolean;
  run?: () => void;
  box?: () => HTMLElement;
}

/** The desktop's tools, in a column beside the map. */
export class LeftBar {
  readonly element = element('div', { id, role: 'toolbar', 'aria-orientation': 'vertical' });
  private readonly buttons = new Map<HTMLButtonElement, Item>();
  private readonly closeAnnouncement?: () => void;
  private readonly boxes = new Map<string, () => HTMLElement>();
  private leaveEscape?: Untie;

  constructor(private readonly layout: TreeLayout) {
    // Has to come before the announcement, which looks for the AI button inside the column;
    // without showAI that lookup yields null.
    this.generateIcons();
    this.initialEventListeners();
    document.body.append(this.element);
    if (layout.platform === 'zentova')
      this.closeAnnouncement = announceAI(this.element.querySelector('.toolbar__node-ai'), layout.life);
  }

  private generateIcons(): void {
    for (const item of this.items()) this.element.append(this.createItem(item));
  }

  private initialEventListeners(): void {
    this.element.addEventListener('click', event => event.stopPropagation());
    this.element.addEventListener('keydown', event => this.walkBox(event));
    // The caret stays in a text that is being written.
    this.element.addEventListener('mousedown', event => event.preventDefault());
  }

  remove(): void {
    this.closeAnnouncement?.();
    this.closeBoxes();
    this.element.remove();
  }

  private items(): Item[] {
    const { changes, handler, configs } = this.layout;
    const { ADD_CHILD_NODE, ADD_SIBLING_NODE } = HISTORY_ACTION_TYPE;
    // Reads the selection when it is called, not when the list is built, so one list serves for
    // the bar's whole life.
    const hasSelection = () => Boolean(this.layout.singleNode);
    const items: Item[] = [
      {
        name: 'undo',
        icon: mindMapIcons.undo,
        i18nKey: 'Toolbar.undo',
        className: 'toolbar__node-undo',
        isEnabled: () => handler.canUndo(),
        run: () => handler.handleUndo(),
      },
      {
        name: 'redo',
        icon: mindMapIcons.redo,
        i18nKey: 'Toolbar.redo',
        className: 'toolbar__node-redo',
        isEnabled: () => handler.canRedo(),
        run: () => handler.handleRedo(),
      },
      {
        name: 'ai',
        icon: mindMapIcons.ai,
        i18nKey: 'Toolbar.AI',
        className: 'toolbar__node-ai',
        run: () => this.layout.template.openAIDialog(),
      },
      {
        name: 'sibling',
        icon: mindMapIcons.sibling,
        i18nKey: 'Toolbar.addSibling',
        className: 'toolbar__node-sibling',
        // The root has no parent, so it can't get a sibling.
        isEnabled: () => Boolean(this.layout.singleNode?.parent),
        run: () => changes.handleNodeAdd({ type: ADD_SIBLING_NODE }),
      },
      {
        name: 'child',
        icon: mindMapIcons.child,
        i18nKey: 'Toolbar.addChild',
        className: 'toolbar__node-child',
        isEnabled: hasSelection,
        run: () => changes.handleNodeAdd({ type: ADD_CHILD_NODE }),
      },
      {
        name: 'insert',
        icon: mindMapIcons.insert,
        i18nKey: 'Toolbar.insertSomething',
        className: 'toolbar__node-insert',
        isEnabled: hasSelection,
        box: () => this.entries(this.insertions()),
      },
      {
        name: 'icon',
        icon: mindMapIcons.smile,
        i18nKey: 'Toolbar.addIcon',
        className: 'toolbar__node-icon',
        isEnabled: hasSelection,
        box: () => createIconSelector(icon => this.setIcon(icon)),
      },
      {
        name: 'layout',
        icon: mindMapIcons.layout,
        i18nKey: 'Toolbar.layout',
        className: 'toolbar__node-layout',
        box: () => this.entries(this.directions()),
      },
      {
        name: 'path-type',
        icon: mindMapIcons.curve,
        i18nKey: 'Toolbar.pathType',
        className: 'toolbar__node-path-type',
        box: () => this.entries(this.pathTypes()),
      },
      {
        name: 'theme',
        icon: mindMapIcons.theme,
        i18nKey: 'Toolbar.theme',
        className: 'toolbar__node-theme',
        box: () => this.themes(),
      },
    ];
    return items.filter(({ name }) => name !== 'ai' || configs.showAI);
  }

  private insertions(): Entry[] {
    const { handler, template, configs } = this.layout;
    const entries: Entry[] = [
      {
        name: 'add-link',
        icon: mindMapIcons.link,
        i18nKey: 'Toolbar.insertLink',
        run: () => handler.handleNodeLinkWantToChange(),
      },
      {
        name: 'add-image',
        icon: mindMapIcons.image,
        i18nKey: 'Toolbar.insertImage',
        run: () => handler.handleNodeInsertImage(),
      },
      {
        name: 'add-remark',
        icon: mindMapIcons.remark,
        i18nKey: 'Toolbar.insertRemark',
        run: () => {
          // The selection is read at the click, and with no single node selected nothing opens.
          const { singleNode } = this.layout;
          if (singleNode) template.openRemarkEditor(singleNode);
        },
      },
    ];
    return entries.filter(({ name }) => name !== 'add-image' || !configs.isMindmapInBrimLeaf);
  }

  private directions(): Entry[] {
    const { layout } = this;
    // The value itself picks the icon and the translation, so a new direction needs an entry in
    // both.
    return Object.values(TREE_DIRECTION).map(direction => ({
      name: direction,
      icon: mindMapIcons[direction],
      i18nKey: `Toolbar.layout.${direction}`,
      run: () => layout.changes.changeDirection(direction),
      isChosen: () => layout.treeDirection === direction,
    }));
  }

  private pathTypes(): Entry[] {
    const { layout } = this;
    const icons = {
      default: mindMapIcons.curve,
      rightAngle: mindMapIcons.rightAngle,
      fillet: mindMapIcons.fillet,
    };
    return Object.values(NODE_PATH_TYPE).map(type => ({
      name: type,
      icon: icons[type],
      i18nKey: `Toolbar.pathType.${type}`,
      run: () => layout.changes.changePathType(type),
      isChosen: () => layout.pathType === type,
    }));
  }

  private setIcon(icon: string): void {
    const { singleNode, changes } = this.layout;
    if (singleNode) changes.handleNodeIconChange(singleNode.data.id, icon, 'click_icon');
  }

  private entries(entries: Entry[]): HTMLElement {
    return element(
      'div',
      { class: 'toolbar__entries' },
      ...entries.map(({ name, icon, i18nKey, run, isChosen }) => {
        const button = element(
          'button',
          { type: 'button', id: `${id}-${name}`, 'aria-pressed': isChosen && String(isChosen()) },
          iconElement(icon),
          i18n.getString(i18nKey),
        );
        button.addEventListener('click', () => {
          // The box goes before the action runs, so an editor or dialog that the action opens
          // doesn't share the page with it.
          this.closeBoxes();
          this.handleLeftBarAnalytics(name);
          run();
        });
        return button;
      }),
    );
  }

  /** Each theme as a small map in its colours. */
  private themes(): HTMLElement {
    const { layout } = this;
    return element(
      'div',
      { class: 'toolbar__themes' },
      ...Object.values(TREE_THEMES).map(name => {
        // This one entry is drawn in the configured theme's colours, the others in their own.
        const shown = name === TREE_THEMES.ZTV_THEME0 ? layout.configs.theme : name;
        const { CONTAINER, ROOT, FIRST_LEVEL, PATH, colors } =
          themeOf(shown, layout.configs.theme) ?? lightTheme;
        // Colours go round: with two of them, the three leaves take the first, the second and the
        // first again. Without a list, or with an empty one, each leaf gets the path's colour.
        const branch = (i: number) => colors?.[i % colors.length] ?? PATH.color;
        const isChosen = layout.treeThemeName === shown;
        const button = element('button', {
          type: 'button',
          'aria-label': name,
          'aria-pressed': String(isChosen),
        });
        // Here y is the leaf's middle: for 16 the box runs from 10 to 22 and the curve ends at 16.
        // The curves start at x 44, inside the root's box, which ends at 46 and is drawn last,
        // over their beginnings.
        const leaf = (y: number, i: number) =>
          `<path d="M44 36C58 36 56 ${y} 70 ${y}" fill="none" stroke="${branch(i)}" stroke-width="2"/><rect x="70" y="${y - 6}" width="34" height="12" rx="3" fill="${FIRST_LEVEL.backgroundColor}" stroke="${branch(i)}" stroke-opacity=".4"/>`;
        button.innerHTML = `<svg viewBox="0 0 116 72" width="116" height="72"><rect width="116" height="72" rx="6" fill="${CONTAINER.backgroundColor}"/>${leaf(16, 0)}${leaf(36, 1)}${leaf(56, 2)}<rect x="12" y="27" width="34" height="18" rx="4" fill="${ROOT.backgroundColor}" stroke="${ROOT.nodeStrokeColor ?? 'none'}"/></svg>`;
        button.addEventListener('click', () => {
          this.closeBoxes();
          layout.changes.changeTreeTheme(name);
        });
        return button;
      }),
    );
  }

  private createItem(item: Item): HTMLElement {
    const { name, icon, i18nKey, className, run, box } = item;
    if (box) this.boxes.set(name, box);
    const button = iconButton(
      icon,
      i18n.getString(i18nKey),
      { id: `${id}-${name}`, class: `toolbar__node-opeartion ${className}`, 'aria-expanded': box && 'false' },
      event => {
        // A click made by key has a detail of 0, which tells toggleModal to move the focus into
        // the box.
        if (!box) {
          this.closeBoxes();
          this.handleLeftBarAnalytics(name);
          run?.();
        } else this.toggleModal(name, event.detail === 0);
      },
    );
    this.buttons.set(button, item);
    // The tip takes its words from the title, so it has to be made before the title goes. A title
    // left in place would bring up the browser's own tooltip as well.
    const tip = element('span', { class: 'iconTips', 'aria-hidden': 'true' }, button.title);
    button.removeAttribute('title');
    const place = element('div', { class: 'toolbar__item' }, button, tip);
    // What has been pressed needs no explanation, and what it opens lies where the tip is.
    button.addEventListener('click', () => place.classList.add('pressed'));
    place.addEventListener('mouseleave', () => place.classList.remove('pressed'));
    return place;
  }

  private handleLeftBarAnalytics(label: string): void {
    this.layout.track({
      category: 'mindmap_editor',
      action: 'leftbar',
      label,
      dimensions: { event_type: 'click' },
    });
  }

  /** Opens the choices of an item beside it, or closes them. Who has come by key goes on there by key. */
  toggleModal(name: string, byKey = false): void {
    const button = document.getElementById(`${id}-${name}`);
    // Read before closeBoxes, which sets the attribute to false on every open button. Read later,
    // it would say closed, and a second press would open the box again.
    const isOpen = button?.getAttribute('aria-expanded') === 'true';
    this.closeBoxes();
    // The class is checked because a caller can come here without a click, which a disabled button
    // would have swallowed.
    if (!button || isOpen || button.classList.contains('disabled')) return;
    button.setAttribute('aria-expanded', 'true');
    const box = element('div', { class: 'toolbar__node-child-box' }, this.boxes.get(name)!());
    button.after(box);
    const { bottom } = box.getBoundingClientRect();
    // Lifts a box that reaches too far down: with its bottom at 700 in a window 680 high, the
    // overlap is 28, and a top margin of -28px leaves 8 pixels free.
    const overlap = bottom + 8 - document.documentElement.clientHeight;
    if (overlap > 0) box.style.marginTop = `${-overlap}px`;
    // The focus starts at the pressed choice, or at the first button if none is pressed.
    const chosen = box.querySelector<HTMLElement>('[aria-pressed="true"]') ?? box.querySelector('button');
    if (byKey) chosen?.focus({ preventScroll: true });
    // For someone who came by key, Escape gives the focus back to the button, since closing
    // removes the focused choice from the page.
    this.leaveEscape = closeByEscape(() => {
      this.closeBoxes();
      if (byKey) button.focus();
    });
  }

  /** In an open box the arrows walk the choices, by where they stand. */
  private walkBox(event: KeyboardEvent): void {
    const box = (event.target as Element).closest('.toolbar__node-child-box');
    if (!box) {
      // They press the item that has the focus; to the map they would mean its node.
      if (event.key === 'Enter' || event.key === ' ') event.stopPropagation();
      return;
    }
    // No key pressed inside the box goes on to the map, whether it moves the focus or not.
    event.stopPropagation();
    const towards = { ArrowUp: [0, -1], ArrowDown: [0, 1], ArrowLeft: [-1, 0], ArrowRight: [1, 0] }[
      event.key
    ];
    if (!towards) return;
    event.preventDefault();
    const middle = (choice: Element) => {
      const { left, top, width, height } = choice.getBoundingClientRect();
      return [left + width / 2, top + height / 2];
    };
    const from = middle(event.target as Element);
    // Choices compete by their distance in the arrow's direction plus three times their offset to
    // the side. For ArrowRight, one 40 along and 10 aside counts 70, so one 60 straight ahead wins
    // with 60. Whatever isn't more than 2 pixels ahead, the focused choice included, counts as
    // infinite, so at the edge the focus stays where it is.
    const distance = (choice: Element) => {
      const [x, y] = middle(choice).map((at, i) => at - from[i]);
      const along = x * towards[0] + y * towards[1];
      return along > 2 ? along + 3 * Math.abs(x * towards[1] + y * towards[0]) : Number.POSITIVE_INFINITY;
    };
    const [next] = [...box.querySelectorAll('button')].sort((a, b) => distance(a) - distance(b));
    if (next && Number.isFinite(distance(next))) next.focus();
  }

  closeBoxes(): void {
    // Also called when nothing is open, as by toggleModal and the plain items; the loops then find
    // nothing to change.
    this.leaveEscape?.();
    for (const box of this.element.querySelectorAll('.toolbar__node-child-box')) box.remove();
    for (const button of this.element.querySelectorAll('[aria-expanded="true"]'))
      button.setAttribute('aria-expanded', 'false');
  }

  enableItems(): void {
    for (const [button, { isEnabled }] of this.buttons) {
      // An item without isEnabled depends on canWrite alone: undefined is not false, so it doesn't
      // disable the button.
      button.disabled = !this.layout.canWrite || isEnabled?.() === false;
      // toggleModal goes by this class, so it must change together with the disabled property.
      button.classList.toggle('disabled', button.disabled);
    }
  }
}
