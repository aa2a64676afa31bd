/*
 * Shows one picture of a list in a modal dialog. Arrow buttons and arrow keys both go through
 * `turn`, which moves `index` and tells `onChange`. The close button, a click beside the picture
 * and Escape all close the dialog element, whose close event then calls `onClose`.
 */
import { useEffect, useRef, useState } from 'react';
import { commonIcons } from '../icons/commonIcons';
import { Icon } from '../icons/Icon';
import classes from './gallery.module.css';

interface GalleryProps {
  pictures: readonly { src: string; alt: string }[];
  initialIndex: number;
  animated?: boolean;
  /** Read out for the buttons. */
  labels: { previous: string; next: string; close: string };
  onClose: () => void;
  onChange?: (index: number) => void;
}

/** Pictures one by one in the whole window. */
export function Gallery(props: GalleryProps) {
  const { pictures, initialIndex, animated, labels, onClose, onChange } = props;
  const dialog = useRef<HTMLDialogElement>(null);
  // `initialIndex` counts only at the first drawing; a later change of it doesn't turn the
  // picture.
  const [index, setIndex] = useState(initialIndex);
  const [isActualSize, setActualSize] = useState(false);
  // Runs once, after the element exists. A dialog that has been closed therefore opens again only
  // when the component is mounted anew.
  useEffect(() => dialog.current?.showModal(), []);
  const turn = (by: number) => {
    const next = index + by;
    // Stops at both ends without wrapping round: from index 0, a turn by -1 finds no picture, and
    // `onChange` isn't called.
    if (!pictures[next]) return;
    setIndex(next);
    setActualSize(false);
    onChange?.(next);
  };
  // Undefined for an empty list or an index outside it; the dialog then still has its close
  // button.
  const picture = pictures[index];
  const look = [classes.gallery, animated && classes.animated];
  const arrow = (by: -1 | 1, name: string) => (
    <button
      type="button"
      className={by < 0 ? classes.previous : classes.next}
      aria-label={name}
      disabled={!pictures[index + by]}
      onClick={() => turn(by)}
    >
      <Icon icon={commonIcons.chevronRight} size={28} />
    </button>
  );
  return (
    <dialog
      ref={dialog}
      className={look.filter(Boolean).join(' ')}
      aria-label={`${index + 1} / ${pictures.length}`}
      onKeyDown={event => {
        const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
        if (by) turn(by);
        // Holds for each key, not just the arrows, so key handlers of the components around the
        // gallery don't react as well.
        event.stopPropagation();
      }}
      onClose={onClose}
    >
      {picture && (
        // biome-ignore lint/a11y: Escape and the button close it, too.
        <div
          className={classes.stage}
          onClick={event => event.target === event.currentTarget && dialog.current?.close()}
        >
          <img
            key={index}
            className={isActualSize ? classes.actualSize : undefined}
            src={picture.src}
            alt={picture.alt}
            draggable={false}
            onDoubleClick={() => setActualSize(!isActualSize)}
          />
        </div>
      )}
      {pictures.length > 1 && (
        <>
          {arrow(-1, labels.previous)}
          {arrow(1, labels.next)}
          <span className={classes.place}>{`${index + 1} / ${pictures.length}`}</span>
        </>
      )}
      <button
        type="button"
        className={classes.close}
        aria-label={labels.close}
        onClick={() => dialog.current?.close()}
      >
        <Icon icon={commonIcons.close} size={22} />
      </button>
    </dialog>
  );
}
