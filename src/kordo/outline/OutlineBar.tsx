/*
 * Lists the note's headings in a bar, marks the current one and goes to a heading when it is
 * pressed. The tree of headings, the current position and whether the bar is folded all come from
 * the store. Closing runs the editor's command instead of changing the store here.
 */
import { useEffect, useRef } from 'react';
import { fieldInUse } from '../../common/dom/fieldInUse';
import { commonIcons } from '../../common/ui/icons/commonIcons';
import { Icon } from '../../common/ui/icons/Icon';
import type { HeadingTree, HeadingTreeNode } from '../base/document/HeadingTree';
import { getEditorInstance } from '../base/editor/editorInstance';
import { navBarWidth } from '../base/geometry/noteLayout';
import { kordoL10n } from '../base/l10n/localizer';
import { useStoreValue } from '../base/store/useStoreValue';
import { usePanelEdges } from '../base/widgets/sheet/useShownPart';
import { goToHeading } from './goToHeading';
import classes from './outline.module.css';

/**
 * Flattens the tree in the order it is walked. Entries without a node are left out, and a missing
 * tree gives an empty list.
 */
const headingsOf = (tree: HeadingTree | null): HeadingTreeNode[] => {
  const headings: HeadingTreeNode[] = [];
  tree?.iterateTreeDeeply(entry => entry.node && headings.push(entry));
  return headings;
};

/**
 * Who gets the focus is settled before the command runs, as folding the bar takes the focused
 * button out of the page.
 */
function close(): void {
  const editor = getEditorInstance();
  // The button had the focus, unless a comment takes the bar's place.
  const writer = fieldInUse() ?? editor?.view;
  editor?.execCommand('tablecontent', false);
  writer?.focus();
}

function Bar() {
  const headings = headingsOf(useStoreValue(state => state.tableContentNavBar.tableContentData));
  const current = useStoreValue(state => state.tableContentNavBar.currentPosAt);
  const list = useRef<HTMLElement>(null);
  const edges = usePanelEdges();
  // Indents count from the highest level in use: with depths 2 and 3 the headings begin at 12 and
  // 26 pixels. Without headings this is Infinity, but then no button is drawn that would use it.
  const highest = Math.min(...headings.map(({ depth }) => depth));

  // biome-ignore lint/correctness/useExhaustiveDependencies: another heading became the current one
  useEffect(() => {
    // With "nearest" the list moves only if the current heading isn't fully in sight.
    list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' });
  }, [current]);

  return (
    <aside className={classes.bar} style={{ ...edges, width: navBarWidth }}>
      <header className={classes.header}>
        <h2 className={classes.title}>{kordoL10n.t('Note Outline')}</h2>
        <button
          type="button"
          className={`${classes.close} __tableContentNavBarCloseBtn__`}
          aria-label={kordoL10n.t('ai close')}
          onClick={close}
        >
          <Icon icon={commonIcons.close} size={16} />
        </button>
      </header>
      <nav ref={list} className={classes.list} aria-label={kordoL10n.t('Note Outline')}>
        {headings.map(({ node, pos, depth }, order) => (
          <button
            // Others may write above while one presses it.
            key={`heading-${String(order)}`}
            type="button"
            className={classes.heading}
            style={{ paddingInlineStart: 12 + (depth - highest) * 14 }}
            aria-current={pos === current ? 'location' : undefined}
            title={node?.textContent}
            onClick={() => goToHeading(Number(pos), 140)}
          >
            {node?.textContent.trim() || '…'}
          </button>
        ))}
        {!headings.length && <p className={classes.none}>{kordoL10n.t('Empty Tip')}</p>}
      </nav>
    </aside>
  );
}

/** The note's headings beside the note. */
export function OutlineBar() {
  // Bar is mounted only while unfolded, so each opening runs its effect again and brings the
  // current heading into sight.
  return !useStoreValue(state => state.tableContentNavBar.folded) && <Bar />;
}
