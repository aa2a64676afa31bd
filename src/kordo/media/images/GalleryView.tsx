import { useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { kordoL10n } from '../../base/l10n/localizer';
import type { PreviewItem, PreviewState } from '../../base/store/slices/note/preview';
import { useStoreValue } from '../../base/store/useStoreValue';
import classes from './gallery.module.css';

const addressOf = ({ $node, dom }: PreviewItem): string =>
  dom?.currentSrc || $node.nodeAfter?.attrs.url || $node.nodeAfter?.attrs.src || '';

function Gallery({ items, initialIndex, animated, translucent, onClose, onChange }: PreviewState) {
  const dialog = useRef<HTMLDialogElement>(null);
  const [index, setIndex] = useState(initialIndex);
  const [isActualSize, setActualSize] = useState(false);
  useEffect(() => dialog.current?.showModal(), []);
  const turn = (by: number) => {
    const next = index + by;
    if (!items[next]) return;
    setIndex(next);
    setActualSize(false);
    onChange?.(items[next]);
  };
  const item = items[index];
  const look = [classes.gallery, animated && classes.animated, translucent && classes.translucent];
  const arrow = (by: -1 | 1, name: string) => (
    <button
      type="button"
      className={by < 0 ? classes.previous : classes.next}
      aria-label={kordoL10n.t(name)}
      disabled={!items[index + by]}
      onClick={() => turn(by)}
    >
      <Icon icon={commonIcons.chevronRight} size={28} />
    </button>
  );
  return (
    <dialog
      ref={dialog}
      className={look.filter(Boolean).join(' ')}
      aria-label={`${index + 1} / ${items.length}`}
      onKeyDown={event => {
        const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
        if (by) turn(by);
        event.stopPropagation();
      }}
      onClose={onClose}
    >
      {item && (
        // biome-ignore lint/a11y: Escape and the button close it, too.
        <div
          className={classes.stage}
          onClick={event => event.target === event.currentTarget && dialog.current?.close()}
        >
          <img
            key={index}
            className={isActualSize ? classes.actualSize : undefined}
            src={addressOf(item)}
            alt={item.$node.nodeAfter?.attrs.alt ?? ''}
            draggable={false}
            onDoubleClick={() => setActualSize(!isActualSize)}
          />
        </div>
      )}
      {items.length > 1 && (
        <>
          {arrow(-1, 'prevs')}
          {arrow(1, 'next')}
          <span className={classes.place}>{`${index + 1} / ${items.length}`}</span>
        </>
      )}
      <button
        type="button"
        className={classes.close}
        aria-label={kordoL10n.t('ai close')}
        onClick={() => dialog.current?.close()}
      >
        <Icon icon={commonIcons.close} size={22} />
      </button>
    </dialog>
  );
}

/** The note's pictures in the whole window. */
export function GalleryView() {
  const preview = useStoreValue(state => state.preview);
  return preview && <Gallery {...preview} />;
}
