import { useEffect, useRef, useState } from 'react';
import { isInputMethodKey } from '../../src/common/dom/inputMethod';
import { commonIcons } from '../../src/common/ui/icons/commonIcons';
import { Icon } from '../../src/common/ui/icons/Icon';

interface FindBarProps {
  /** Another number leads back to the field. */
  asked: number;
  /** Shows the match of that number, and answers how many there are. */
  find: (text: string, index: number) => number | Promise<number>;
  onClose: () => void;
}

/** The search in a note, which the native app draws. Enter goes to the next match. */
export function FindBar({ asked, find, onClose }: FindBarProps) {
  const field = useRef<HTMLInputElement>(null);
  const [{ index, count }, setPlace] = useState<{ index: number; count?: number }>({ index: 0 });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time that it is asked for
  useEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, [asked]);
  const latest = useRef(0);
  const show = async (next: number) => {
    const search = ++latest.current;
    const text = field.current?.value ?? '';
    const count = await find(text, next);
    if (search === latest.current) setPlace({ index: next, count: text ? count : undefined });
  };
  const close = () => {
    find('', 0);
    onClose();
  };
  return (
    <div className="find">
      <input
        ref={field}
        aria-label="Find in the note"
        onChange={() => show(0)}
        onKeyDown={({ key, nativeEvent }) => {
          if (isInputMethodKey(nativeEvent)) return;
          if (key === 'Enter' && count) show((index + 1) % count);
          else if (key === 'Escape') close();
        }}
      />
      <output>{count === undefined ? '' : `${count && index + 1}/${count}`}</output>
      <button type="button" aria-label="Close" onClick={close}>
        <Icon icon={commonIcons.close} />
      </button>
    </div>
  );
}
