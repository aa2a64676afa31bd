import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { isWindowLeft } from '../../../common/dom/isWindowLeft';
import { goOnAfterLock } from '../../../common/note/goOnAfterLock';
import { useOpenEdit } from '../../../common/note/useNote';
import { platform } from '../../base/config/platform';
import { canWrite, noteLives } from '../../base/editor/noteLives';
import type { BlockPlace } from '../../base/views/blockActions';
import { beginAt } from '../../base/writer/beginAt';
import { goOnWriting } from '../../base/writer/goOnWriting';

export interface InlineNameInputProps {
  /** The field stands in it. */
  block: BlockPlace;
  value?: string;
  placeholder?: string;
  className?: string;
  /** What is named, for screen readers. */
  label?: string;
  onChange?: (text: string) => void;
  onBlur?: (text: string) => void;
  /** The host saves while somebody writes here. */
  onSave: (text: string) => void;
  /** Enter, Tab or, with the text from before, Escape was pressed, or the field goes away. */
  onInputDone?: (text: string) => void;
  /** Shows the field once more: a lock had closed it in the middle of the name. */
  reopen: () => void;
}

/** All that a field does must end there: to the editor around it, it would be typing in the note. */
const events = `beforeinput change blur focus keydown keypress keyup paste click compositionstart
  compositionend copy cut pause input select selectstart selectionchange mousedown mouseout mouseover
  mouseleave mouseup touchdown dragstart drag dragend`.split(/\s+/);

/** A one-line field within a block of the note. */
export function InlineNameInput(props: InlineNameInputProps) {
  const { value = '', placeholder = '', className, label } = props;
  const field = useRef<HTMLInputElement>(null);
  // A save on the way changes the name.
  const [before] = useState(value);
  const hear = useEffectEvent((event: Event, text: string) => {
    event.stopPropagation();
    if (event.type === 'input') props.onChange?.(text);
    else if (event.type === 'blur') (isWindowLeft(event) ? props.onSave : props.onBlur)?.(text);
    else if (event instanceof KeyboardEvent && event.type === 'keydown') {
      // All three are also for what an input method proposes.
      if (!['Enter', 'Tab', 'Escape'].includes(event.key) || isInputMethodKey(event)) return;
      event.preventDefault();
      // The field tells of its end once more when it goes.
      if (event.key === 'Escape' && field.current) field.current.value = before;
      props.onInputDone?.(event.key === 'Escape' ? before : text);
      goOnWriting(props.block);
    } else if (event.type.includes('drag')) event.preventDefault();
  });
  const begin = useEffectEvent(() => beginAt(props.block));
  const finish = useEffectEvent((text: string) => props.onInputDone?.(text));
  const inField = (run?: (text: string) => void) => () => field.current && run?.(field.current.value);
  const close = () => {
    const input = field.current;
    if (!canWrite() && input && document.activeElement === input)
      goOnAfterLock(noteLives.current, input, platform.getIsMobile(), props.reopen);
    inField(props.onInputDone)();
  };
  useOpenEdit(noteLives, { write: inField(props.onSave), close });
  useEffect(() => {
    const input = field.current;
    if (!input) return;
    const listen = (event: Event) => hear(event, input.value);
    for (const type of events) input.addEventListener(type, listen);
    begin();
    input.focus();
    return () => {
      for (const type of events) input.removeEventListener(type, listen);
      finish(input.value);
    };
  }, []);
  return (
    <input
      ref={field}
      type="text"
      defaultValue={value}
      placeholder={placeholder}
      className={className}
      aria-label={label}
      draggable={!platform.getIsMobile()}
    />
  );
}
