import { type ComponentProps, useRef } from 'react';
import { isInputMethodKey } from '../../dom/inputMethod';
import type { NoteLives } from '../../note/NoteLives';
import { useOpenEdit } from '../../note/useNote';

export interface TextFieldProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  onChange?: (text: string) => void;
  /** The person has finished. Never the Enter that only accepts an input method's word. */
  onEnter?: (text: string) => void;
  /** The person has given up. Never the Escape that only gives up a word. */
  onEscape?: () => void;
  /** What is typed belongs to the note that is open. */
  edit?: {
    lives: NoteLives;
    /** Puts the text into the note. A form that waits for "OK" has none. */
    write?: (text: string) => void;
    close: () => void;
  };
}

/** A line of text beside the note's own. */
export function TextField({ onChange, onEnter, onEscape, onKeyDown, edit, ...props }: TextFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  useOpenEdit(edit?.lives, {
    // Also what an input method is still composing, of which React hasn't heard.
    write: () => field.current && edit?.write?.(field.current.value),
    close: () => edit?.close(),
  });
  return (
    <input
      type="text"
      {...props}
      ref={element => {
        field.current = element;
        const { ref } = props;
        if (typeof ref === 'function') return ref(element);
        if (ref) ref.current = element;
      }}
      onChange={event => onChange?.(event.target.value)}
      onKeyDown={event => {
        if (isInputMethodKey(event.nativeEvent)) return;
        const isEnd = (event.key === 'Enter' && onEnter) || (event.key === 'Escape' && onEscape);
        if (!isEnd) {
          onKeyDown?.(event);
          return;
        }
        event.preventDefault();
        event.stopPropagation();
        if (event.key === 'Enter') onEnter?.(event.currentTarget.value);
        else onEscape?.();
      }}
    />
  );
}
