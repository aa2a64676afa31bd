/*
 * The row in which a prompt is typed, improved and sent. Text and polish state live in the
 * session, status and scenario in the store; only the position of the polish button is kept here.
 * A hidden mirror of the text is measured after a change, to size the textarea and to find where
 * the text ends. Keys pass through onKeyDown, which offers them to the menu while the input is
 * empty and otherwise sends on Enter.
 */
import {
  type KeyboardEvent,
  type RefObject,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { Icon } from '../../../common/ui/icons/Icon';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';
import { examplePromptOf, getInputPlaceholder } from '../context/popoverLook';
import { AIPopoverStatus } from '../context/popoverStates';
import { nameIn, scenarioOf } from '../context/scenarios';
import { aiIcons } from './aiIcons';
import type { MenuKeys } from './MainMenu';
import type { PopoverSession } from './PopoverSession';
import classes from './popover.module.css';

export interface PromptInputProps {
  session: PopoverSession;
  /**
   * Null while no menu is mounted; Enter then goes straight to sending.
   */
  menuKeys: RefObject<MenuKeys | null>;
  ref: React.Ref<{ focus(): void }>;
}

/** Text that has words in it, and not only digits and signs, can be improved. */
function canPolish(text: string): boolean {
  const trimmed = text.trim();
  // The text is trimmed first, so \s can only match a space between characters: "12" and "a" fail,
  // "ab" and "1 2" pass.
  return trimmed.length >= 2 && /[a-z\s\u4e00-\u9fcc]/i.test(trimmed);
}

/** Where the typed text ends, in the input. */
function textEnd(input: HTMLTextAreaElement, mirror: HTMLElement): { left: number; top: number } {
  // The mirror's last span holds a zero-width space right behind the text, so its offset is the
  // end of the text. Subtracting scrollTop keeps the button with scrolled text: an offset of 60
  // scrolled by 20 gives 37 when the input's own offsetTop is 0.
  const end = mirror.lastElementChild as HTMLElement;
  return {
    left: input.offsetLeft + end.offsetLeft + 5,
    top: input.offsetTop + end.offsetTop - input.scrollTop - 3,
  };
}

export function PromptInput({ session, menuKeys, ref }: PromptInputProps) {
  // Works because the session replaces its state object at a change and otherwise returns the same
  // one; changing it in place would go unnoticed here.
  const { input, polish } = useSyncExternalStore(session.subscribe, session.getState);
  const { status, mode, scenarioName } = useStoreValue(state => state.aiPopover);
  const isChinese = useStoreValue(state => state.client.isChinese);
  const field = useRef<HTMLTextAreaElement>(null);
  const mirror = useRef<HTMLDivElement>(null);
  const [end, setEnd] = useState<{ left: number; top: number }>();
  const isInitial = status === AIPopoverStatus.Initial;
  const hasPolish = isInitial && canPolish(input);

  useImperativeHandle(ref, () => ({
    focus() {
      field.current?.focus();
      // -1 wraps to the largest unsigned number and is clamped to the length of the text, which
      // puts the caret at its end.
      field.current?.setSelectionRange(-1, -1);
    },
  }));
  // Runs before the browser paints, so the old height is never seen with the new text.
  useLayoutEffect(() => {
    const { current } = field;
    if (!current || !mirror.current) return;
    // React renders this span without children, so text written into it by hand survives later
    // renders.
    mirror.current.firstChild!.textContent = input;
    // Comes before textEnd, since a new height can change the scrollTop that is read there.
    current.style.height = `${mirror.current.offsetHeight}px`;
    setEnd(hasPolish ? textEnd(current, mirror.current) : undefined);
  }, [input, hasPolish]);

  const onKeyDown = (event: KeyboardEvent) => {
    // Enter also ends a composition.
    if (isInputMethodKey(event.nativeEvent)) return;
    // The order matters: Backspace in an empty input first removes a chosen scenario, then the
    // menu may take the key, and only an Enter that it refuses sends. Once there is text, arrows
    // move the caret and the menu isn't asked.
    if (event.key === 'Backspace' && !input && scenarioName) session.chooseScenario(null);
    else if (!input && menuKeys.current?.press(event.nativeEvent)) event.preventDefault();
    else if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      session.send();
    }
  };
  // An empty input can be sent only at the start, when the scenario has an example prompt; send
  // falls back to that same example.
  const canSend = Boolean(input.trim() || (isInitial && examplePromptOf(scenarioName)));
  const scenario = isInitial && nameIn(isChinese, scenarioOf(scenarioName));
  const placeholder = getInputPlaceholder(status, mode, scenarioName);
  return (
    <div className={classes.inputRow}>
      <Icon icon={aiIcons.assistant} size={20} className={classes.mark} />
      {scenario && <span className={classes.scenario}>{scenario}</span>}
      <div className={classes.inputBox}>
        <textarea
          ref={field}
          rows={1}
          className={classes.input}
          value={input}
          placeholder={placeholder}
          aria-label={placeholder}
          onChange={event => session.type(event.target.value)}
          onKeyDown={onKeyDown}
          onScroll={() => {
            // Scrolling changes neither input nor hasPolish, so the layout effect wouldn't move
            // the button.
            if (hasPolish && field.current && mirror.current) setEnd(textEnd(field.current, mirror.current));
          }}
        />
        <div ref={mirror} className={classes.mirror} aria-hidden="true">
          <span />
          <span>{'\u200b'}</span>
        </div>
        {end && (
          <button
            type="button"
            className={classes.polish}
            style={{ left: `min(${end.left}px, 100% - 30px)`, top: end.top }}
            title={kordoL10n.t('ai reprompt')}
            aria-label={kordoL10n.t('ai reprompt')}
            onClick={() => session.polish()}
          >
            <Icon icon={aiIcons.polish} size={16} />
          </button>
        )}
        {isInitial && polish?.after && (
          <div className={classes.prompts}>
            {(['ai polish before', 'ai polish after'] as const).map((key, index) => (
              <button
                key={key}
                type="button"
                aria-pressed={polish.selected === index}
                className={classes.choice}
                onClick={() => session.choosePrompt(index as 0 | 1)}
              >
                {kordoL10n.t(key)}
              </button>
            ))}
          </div>
        )}
      </div>
      <button
        type="button"
        className={classes.send}
        disabled={!canSend}
        aria-label={kordoL10n.t('ai write')}
        onClick={() => session.send()}
      >
        <Icon icon={aiIcons.send} size={18} />
      </button>
    </div>
  );
}
