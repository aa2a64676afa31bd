import { useState } from 'react';
import classes from './tasks.module.css';

interface DueDatePanelProps {
  top: number;
  date: string;
  onSelect(value: string | number): void;
}

const day = 86_400_000;

export function DueDatePanel({ top, date, onSelect }: DueDatePanelProps) {
  const [typed, setTyped] = useState(date);
  const choices: [text: string, value: () => string | number][] = [
    ['Clear', () => 'clear'],
    ['Today', () => Date.now()],
    ['Yesterday', () => Date.now() - day],
    ['Tomorrow', () => Date.now() + day],
  ];
  return (
    <div className={classes.datePanel} style={{ top }}>
      {choices.map(([text, value]) => (
        <button type="button" key={text} onClick={() => onSelect(value())}>
          {text}
        </button>
      ))}
      <input type="date" value={typed} onChange={({ target }) => setTyped(target.value)} />
      <button type="button" onClick={() => typed && onSelect(typed)}>
        OK
      </button>
    </div>
  );
}
