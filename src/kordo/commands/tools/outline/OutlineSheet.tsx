/*
 * Shows the note's heading tree as nested, foldable lists in a bottom sheet. The store's `folded`
 * flag asks for the sheet or sends it away, while local state keeps it mounted until its closing
 * has ended. Only then is the `tablecontent` command run and the host told. Which headings are
 * folded is kept here by position and handed down through the recursive items, and a tap on a
 * heading goes to its place in the note.
 */
import { useEffect, useState } from 'react';
import { getEditorInstance } from '../../../base/editor/editorInstance';
import { HostNotifier } from '../../../base/host/hostNotifier';
import { kordoL10n } from '../../../base/l10n/localizer';
import { useStoreValue } from '../../../base/store/useStoreValue';
import { BottomSheet } from '../../../base/widgets/sheet/BottomSheet';
import { goToHeading } from './goToHeading';
import type { HeadingTreeNode } from './HeadingTree';
import './outlineSheet.css';

/** A heading that is chosen comes to stand above the sheet. */
const roomAbove = 100;

interface ItemProps {
  entry: HeadingTreeNode;
  depth: number;
  current: number | null;
  /**
   * One set for the whole tree: every level looks up its own position in it.
   */
  folded: ReadonlySet<number>;
  onFold: (pos: number) => void;
}

function OutlineItem({ entry, depth, current, folded, onFold }: ItemProps) {
  const { node, children } = entry;
  const pos = Number(entry.pos);
  const isFolded = folded.has(pos);
  // These are built before the node is looked at, because an entry without a node has no row of
  // its own: its children take its place at its own depth, while those of a real heading go one
  // deeper, so from 12 to 24 pixels under a first-level one.
  const items = children.map(child => (
    <OutlineItem
      key={child.pos}
      entry={child}
      depth={node ? depth + 1 : depth}
      current={current}
      folded={folded}
      onFold={onFold}
    />
  ));
  if (!node) return <>{items}</>;
  return (
    <li className={`item-pos-${pos}`}>
      <div
        className="outline-row"
        aria-current={pos === current ? 'location' : undefined}
        ref={row => {
          // This callback is a new function on each render, so React runs it again each time the
          // row renders, and the list follows when the current heading changes. `nearest` leaves a
          // row that is already in sight where it is.
          if (pos === current) row?.scrollIntoView({ block: 'nearest' });
        }}
        style={{ paddingInlineStart: 12 * depth }}
      >
        {children.length > 0 && (
          <button
            type="button"
            aria-expanded={!isFolded}
            aria-label={node.textContent}
            onClick={() => onFold(pos)}
          >
            {isFolded ? '▸' : '▾'}
          </button>
        )}
        <button type="button" className="heading" onClick={() => goToHeading(pos, roomAbove)}>
          {node.textContent.trim() || '…'}
        </button>
      </div>
      {!isFolded && children.length > 0 && <ul>{items}</ul>}
    </li>
  );
}

/** The note's headings, in a sheet that comes up from the lower edge of a phone. */
export function OutlineSheet() {
  const isWanted = !useStoreValue(state => state.tableContentNavBar.folded);
  const tree = useStoreValue(state => state.tableContentNavBar.tableContentData);
  const current = useStoreValue(state => state.tableContentNavBar.currentPosAt);
  const [isVisible, setVisible] = useState(false);
  const [isFull, setFull] = useState(false);
  const [folded, setFolded] = useState<ReadonlySet<number>>(new Set());
  const entries: HeadingTreeNode[] = tree?.root.children ?? [];
  // Only the top level counts for the button that folds all; headings folded deeper down stay out
  // of this list.
  const foldable = entries.filter(({ children }) => children.length).map(({ pos }) => Number(pos));
  // `every` is true for an empty list, hence the check of the length.
  const isAllFolded = foldable.length > 0 && foldable.every(pos => folded.has(pos));

  // When the flag goes off nothing happens here: the sheet stays mounted with `isOpen` false until
  // `onCloseEnd`.
  useEffect(() => {
    if (!isWanted) return;
    HostNotifier.send('menuShow');
    setVisible(true);
    setFull(false);
    (document.activeElement as HTMLElement | null)?.blur();
  }, [isWanted]);
  if (!isVisible) return null;

  const fold = (pos: number) => {
    // React compares state by identity, so a copy is changed. `delete` answers false for a
    // position that was not folded, which is then added.
    const next = new Set(folded);
    if (!next.delete(pos)) next.add(pos);
    setFolded(next);
  };
  return (
    <BottomSheet
      type={isFull ? 'full' : 'half'}
      title={kordoL10n.t('Note Outline')}
      fromModule="outline"
      isOpen={isWanted}
      top={roomAbove}
      leftButtonConfig={undefined}
      rightButtonConfig={
        foldable.length
          ? { text: isAllFolded ? '▸' : '▾', handler: () => setFolded(new Set(isAllFolded ? [] : foldable)) }
          : undefined
      }
      onOpenEnd={() => {}}
      onCloseEnd={() => {
        // This ends what the effect began: `menuShow` went out on opening, and `menuHide` follows
        // once the sheet has closed.
        setVisible(false);
        getEditorInstance()?.execCommand('tablecontent', false);
        HostNotifier.send('menuHide');
      }}
      onPullUp={() => setFull(true)}
    >
      {entries.length ? (
        <ul className="outline-list">
          {entries.map(entry => (
            <OutlineItem
              key={entry.pos}
              entry={entry}
              depth={1}
              current={current}
              folded={folded}
              onFold={fold}
            />
          ))}
        </ul>
      ) : (
        <p>{kordoL10n.t('Empty Tip')}</p>
      )}
    </BottomSheet>
  );
}
