import { type CSSProperties, useEffect, useLayoutEffect, useState } from 'react';
import { deployment } from '../../../common/deployment';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { withEditor } from '../../base/components/withEditor';
import type { Editor } from '../../base/editor/Editor';
import { isPhoneClient } from '../../base/editor/env';
import { pageCommands } from '../../base/host/pageCommands';
import { loc } from '../../base/l10n/loc';

interface TemplateUser {
  isBusiness?: boolean;
  businessID?: unknown;
  serviceHost?: string;
}

interface PlaceholderProps {
  visible: boolean;
  user: TemplateUser;
  isSabrotel: boolean;
  editor?: Editor | null;
}

const templateIcon = defineIcon(
  'icon-template-page',
  '<rect x="5" y="3.500" width="14" height="17" rx="2"/><rect x="8" y="7" width="8" height="4.500" rx=".5"/><path d="M8 14.500h8M8 17.500h5"/>',
);

const copied = [
  'fontFamily',
  'fontSize',
  'fontStyle',
  'fontWeight',
  'lineHeight',
  'paddingTop',
  'paddingRight',
  'paddingBottom',
  'paddingLeft',
] as const;

/** The field's place and font: the prompt stands where the text will. */
function textStylesOf({ field, config }: Editor): CSSProperties | undefined {
  if (field.style.display === 'none') return;
  const style = getComputedStyle(field);
  // Offsets are in the field's own pixels, however it is zoomed.
  const { offsetTop, offsetLeft, offsetWidth } = field;
  const look = {
    ...Object.fromEntries(copied.map(name => [name, style[name]])),
    zoom: style.zoom,
  };
  if (config.client !== 'android') return { ...look, top: offsetTop, left: offsetLeft, width: offsetWidth };
  return {
    ...look,
    width: offsetLeft + offsetWidth,
    paddingTop: offsetTop + Number.parseFloat(style.paddingTop),
    paddingLeft: offsetLeft + Number.parseFloat(style.paddingLeft),
  };
}

function useTextStyles(editor: Editor): CSSProperties | undefined {
  const [textStyles, setTextStyles] = useState<CSSProperties>();
  useLayoutEffect(() => {
    const follow = () => setTextStyles(textStylesOf(editor));
    follow();
    const looks = new MutationObserver(follow);
    looks.observe(editor.field, { attributeFilter: ['style', 'class'] });
    // What comes or grows above the field takes room from it, or makes the page longer.
    const sizes = new ResizeObserver(follow);
    for (const element of [editor.field, document.body]) sizes.observe(element);
    return () => {
      looks.disconnect();
      sizes.disconnect();
    };
  }, [editor]);
  return textStyles;
}

function TemplateEntrance({
  label,
  user,
  isSabrotel,
}: { label: string } & Omit<PlaceholderProps, 'visible'>) {
  const category = user.businessID ? 'team_templates' : 's_Templates';
  useEffect(() => {
    pageCommands().notifyAsync('analytics', { category, action: 'show_qz_templates_entrance', label: '' });
  }, [category]);
  const open = () => {
    const page = pageCommands();
    if (!page.isEnabled('templatemanager')) return;
    const hasManager =
      (user.isBusiness && !isSabrotel) || user.serviceHost?.includes(deployment.internationalDomain);
    // Under the lock, the host has been asked to show the manager.
    const isShown = hasManager && (page.activate('templatemanager') || page.config?.lockDefaultApp);
    if (!isShown) page.notifyAsync('openTemplate');
    page.notify('analytics', { category, action: 'click_qz_templates_entrance', label: '' });
  };
  return (
    <button type="button" onMouseDown={event => event.preventDefault()} onClick={open}>
      <Icon icon={templateIcon} size="1.2em" />
      {label}
    </button>
  );
}

function Prompt({ editor, user, isSabrotel }: PlaceholderProps & { editor: Editor }) {
  const textStyles = useTextStyles(editor);
  if (!textStyles) return null;
  const { client, placeholder } = editor.config;
  const key = isPhoneClient(client) ? 'placeholder-copy-mobile' : 'placeholder-copy';
  // The page of the oldest editor has no templates, and its host names the text.
  const text = placeholder === undefined ? loc.t(`${key}-templates`) : placeholder || loc.t(key);
  const [, before = text, label, after] = /^(.*?)<button>(.*?)<\/button>(.*)$/s.exec(text) ?? [];
  return (
    <div className="placeholder" style={textStyles}>
      {before}
      {label && <TemplateEntrance label={label} user={user} isSabrotel={isSabrotel} />}
      {after}
    </div>
  );
}

/** The prompt in an empty note, with the way to the templates. Any other click goes through it to the note. */
export const NotePlaceholder = withEditor(function NotePlaceholder(props: PlaceholderProps) {
  return props.visible && props.editor ? <Prompt {...props} editor={props.editor} /> : null;
});
