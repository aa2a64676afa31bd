import { shortcutKey } from '../../../common/dom/shortcutKey';

interface KeyPress {
  key: string;
  keyCode: number;
  ctrlKey: boolean;
  metaKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
}

const onApple = /Mac|iP(hone|ad|od)/.test(navigator.platform);
const modifierNames: { readonly [name: string]: keyof KeyPress } = {
  mod: onApple ? 'metaKey' : 'ctrlKey',
  cmd: 'metaKey',
  ctrl: 'ctrlKey',
  alt: 'altKey',
  shift: 'shiftKey',
};

/**
 * Whether the keys pressed are those of the expression: names joined by "+". "mod" is the system's key
 * for shortcuts, and a modifier with a question mark may be pressed or not.
 */
export function isHotkey(expression: string, event: KeyPress): boolean {
  const names = expression.split('+');
  const key = names.pop();
  const rules = new Map(
    names.map(name => [modifierNames[name.replace('?', '')], name.endsWith('?') ? undefined : true]),
  );
  const modifiers: (keyof KeyPress)[] = ['ctrlKey', 'metaKey', 'altKey', 'shiftKey'];
  return (
    shortcutKey(event) === key &&
    modifiers.every(name => {
      const wanted = rules.has(name) ? rules.get(name) : false;
      return wanted === undefined || event[name] === wanted;
    })
  );
}
