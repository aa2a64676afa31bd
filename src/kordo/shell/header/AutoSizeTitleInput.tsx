import {
  type ChangeEvent,
  type CSSProperties,
  type Ref,
  type TextareaHTMLAttributes,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { cutTo } from '../../../common/text/cutTo';
import { rangeFromPoint } from '../../base/geometry/domGeometry';
import { useReturningField } from '../../base/writer/useReturningField';
import classes from './noteHeader.module.css';

export interface TitleInputHandle {
  /** Puts the caret where the point lies in the text; the field is left when it lies elsewhere. */
  placeCaretAt(point: { x: number; y: number }): void;
  /** The text that an input method still composes, of which nobody has heard. */
  composed(): string | undefined;
}

interface TitleInputProps
  extends Omit<TextareaHTMLAttributes<HTMLTextAreaElement>, 'onChange' | 'value' | 'maxLength'> {
  ref?: Ref<TitleInputHandle>;
  value: string;
  maxLength: number;
  allowLineBreaks: boolean;
  style?: CSSProperties;
  /** Hears of a text that an input method writes once it is finished. */
  onChange: (value: string) => void;
}

/**
 * A text area that grows with its text. The mirror behind it has the same text in the same place: it gives
 * the height, and tells which letter lies under a point.
 */
export function AutoSizeTitleInput({
  ref,
  value,
  maxLength,
  allowLineBreaks,
  style,
  onChange,
  ...field
}: TitleInputProps) {
  const [currValue, setCurrValue] = useState(value);
  const hasChangeToEmit = useRef(false);
  const input = useRef<HTMLTextAreaElement>(null);
  const mirror = useRef<HTMLDivElement>(null);

  const asStored = (text: string) => cutTo(allowLineBreaks ? text : text.replaceAll('\n', ' '), maxLength);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new value
  useEffect(() => {
    // Saved halfway, a text comes back as it is stored: put into the field, it would end the word.
    if (hasChangeToEmit.current && input.current && asStored(input.current.value) === value) return;
    hasChangeToEmit.current = false;
    setCurrValue(value);
  }, [value]);

  useImperativeHandle(ref, () => ({
    placeCaretAt({ x, y }) {
      if (!input.current || !mirror.current) return;
      const { style } = mirror.current;
      Object.assign(style, { visibility: 'visible', pointerEvents: 'auto', zIndex: '1' });
      const range = rangeFromPoint(x, y);
      Object.assign(style, { visibility: '', pointerEvents: '', zIndex: '' });
      if (!range || !mirror.current.contains(range.startContainer)) {
        input.current.blur();
        return;
      }
      input.current.focus();
      input.current.setSelectionRange(range.startOffset, range.endOffset);
    },
    composed: () => (hasChangeToEmit.current && input.current ? asStored(input.current.value) : undefined),
  }));

  const accept = (event: ChangeEvent<HTMLTextAreaElement>) => {
    const text = event.target.value;
    // Cut while a word is being written, the input method would lose its place. Not every composition tells of
    // its end: each change says whether one is going on.
    if ((event.nativeEvent as InputEvent).isComposing) {
      hasChangeToEmit.current = true;
      setCurrValue(text);
      return;
    }
    emit(text);
  };
  const emit = (text: string) => {
    const next = asStored(text);
    const field = input.current;
    if (field && next !== text) {
      // Put into the field by the next drawing, it would send the caret to the end.
      const { selectionEnd: caret } = field;
      field.value = next;
      field.setSelectionRange(caret, caret);
    }
    hasChangeToEmit.current = false;
    setCurrValue(next);
    onChange(next);
  };

  return (
    <div className={classes.grow}>
      <div
        ref={mirror}
        className={`${classes.titleInput} ${classes.mirror}`}
        style={style}
        aria-hidden="true"
      >
        {`${currValue}\u200b`}
      </div>
      <textarea
        {...field}
        ref={useReturningField('title', input)}
        data-of-note
        rows={1}
        className={classes.titleInput}
        style={style}
        value={currValue}
        aria-label={field.placeholder}
        onChange={accept}
        onCompositionEnd={event => {
          if (hasChangeToEmit.current) emit(event.currentTarget.value);
        }}
      />
    </div>
  );
}
