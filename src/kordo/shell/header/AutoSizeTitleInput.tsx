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
import { rangeFromPoint } from '../../base/utils/domGeometry';
import classes from './noteHeader.module.css';

export interface TitleInputHandle {
  /** Puts the caret where the point lies in the text; false when it lies elsewhere. */
  placeCaretAt(point: { x: number; y: number }): boolean;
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
  const isComposing = useRef(false);
  const hasChangeToEmit = useRef(false);
  const input = useRef<HTMLTextAreaElement>(null);
  const mirror = useRef<HTMLDivElement>(null);

  useEffect(() => setCurrValue(value), [value]);

  useImperativeHandle(ref, () => ({
    placeCaretAt({ x, y }) {
      if (!input.current || !mirror.current) return false;
      const { style } = mirror.current;
      Object.assign(style, { visibility: 'visible', pointerEvents: 'auto', zIndex: '1' });
      const range = rangeFromPoint(x, y);
      Object.assign(style, { visibility: '', pointerEvents: '', zIndex: '' });
      if (!range || !mirror.current.contains(range.startContainer)) return false;
      input.current.focus();
      input.current.setSelectionRange(range.startOffset, range.endOffset);
      return true;
    },
  }));

  const accept = (event: ChangeEvent<HTMLTextAreaElement>) => {
    const text = event.target.value;
    // Cut while a word is being written, the input method would lose its place.
    if (isComposing.current) {
      hasChangeToEmit.current = true;
      setCurrValue(text);
      return;
    }
    emit(text);
  };
  const emit = (text: string) => {
    const next = (allowLineBreaks ? text : text.replaceAll('\n', ' ')).slice(0, maxLength);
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
        ref={input}
        rows={1}
        className={classes.titleInput}
        style={style}
        value={currValue}
        aria-label={field.placeholder}
        onChange={accept}
        onCompositionStart={() => {
          isComposing.current = true;
        }}
        onCompositionEnd={event => {
          isComposing.current = false;
          if (hasChangeToEmit.current) emit(event.currentTarget.value);
        }}
      />
    </div>
  );
}
