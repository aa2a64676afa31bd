/*
 * Lets the user pick people from fetched contacts or add a name by typing it, and reports every
 * change of the selection through `onChange`. The container renders one popup for each entry in
 * the store, and each popup wraps the form in a positioned frame and closes by dispatching its id.
 * The form joins three lists: the people selected, those offered although they aren't among the
 * contacts, and the contacts themselves. Clicking an option and adding a name both end in
 * `report`, which updates the selection, empties the search text and tells the owner.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import form from '../../../../common/ui/controls/form.module.css';
import { TextField } from '../../../../common/ui/controls/TextField';
import { kordoL10n } from '../../../base/l10n/localizer';
import { closeContact } from '../../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../../base/store/editorStore';
import type { PopupEntry } from '../../../base/store/slices/popups/registry';
import { useStoreValue } from '../../../base/store/useStoreValue';
import type { Member, MemberReport } from '../behaviors/memberBehavior';
import { type ContactOption, fetchContacts } from './fetchContacts';
import { MODE, Option, OptionSelect, walkOptions } from './OptionSelect';
import { type PopupPlace, PositionedPopup, useTakenForm } from './PositionedPopup';
import classes from './popups.module.css';
import { type PickerFieldProps, usePickerField } from './usePickerField';

export interface ContactRecord extends PopupPlace {
  id: string;
  /**
   * Read when the form mounts; later changes of this list don't alter the selection.
   */
  defaultSelected?: Member[];
  /**
   * Fills the search field at the start and, where given, is reported with a pick in place of the
   * text in the field.
   */
  keyWord?: string;
  onChange: (report: MemberReport) => void;
}

const t = (key: string) => kordoL10n.t(`Contact:${key}`);

/**
 * The values are localisation keys and have to match the translations letter for letter. They are
 * shown only when there is nobody to list and the search field is empty.
 */
const messages = {
  contactsRetrieving: 'Retrieving',
  contactsLoaded: 'no contact',
  contactsFailed: 'network unavilable',
} as const;

type ContactFormProps = Pick<ContactRecord, 'defaultSelected' | 'keyWord' | 'onChange'> & PickerFieldProps;

/** Picks people from the user's contacts, or takes a name as it is typed. */
export function ContactForm(props: ContactFormProps) {
  const { defaultSelected = [], keyWord, onChange } = props;
  const [selected, setSelected] = useState<ContactOption[]>(() =>
    defaultSelected.map(member => ({ id: member.uuid, ...member })),
  );
  // People offered beside the contacts: names added here, and after the fetch everyone selected
  // who isn't among the contacts.
  const [customizeOptions, setCustomizeOptions] = useState<ContactOption[]>([]);
  const [fetchedOptions, setFetchedOptions] = useState<ContactOption[]>([]);
  const [networkState, setNetworkState] = useState<keyof typeof messages>('contactsRetrieving');
  const [searchTerm, setSearchTerm] = useState(keyWord ?? '');

  // An effect event, because the fetch starts once at mount but must see the selection as it is
  // when the answer comes. With Ann selected and only Bob fetched, Ann is offered as an own option
  // and Bob as a contact. A failed fetch passes an empty list, so everyone selected remains on
  // offer.
  const finish = useEffectEvent((contacts: ContactOption[], result: 'contactsLoaded' | 'contactsFailed') => {
    const ids = new Set(contacts.map(({ uuid }) => uuid));
    setFetchedOptions(contacts);
    // Also who was typed before the contact of that name came: one could never take him out again.
    setCustomizeOptions(selected.filter(({ uuid }) => !ids.has(uuid)));
    setNetworkState(result);
  });
  useEffect(() => {
    // Keeps an answer that arrives after unmounting from touching the state.
    let isOpen = true;
    fetchContacts().then(
      contacts => isOpen && finish(contacts, 'contactsLoaded'),
      () => isOpen && finish([], 'contactsFailed'),
    );
    return () => {
      isOpen = false;
    };
  }, []);

  // The search text is emptied after every change, so callers have to pass on any text they want
  // reported. `isAddOption` is true only for a person newly made from typed text.
  const report = (members: ContactOption[], creatingOption: string | null, isAddOption: boolean) => {
    setSelected(members);
    setSearchTerm('');
    onChange({ selectedOptions: members, creatingOption, isAddOption });
  };
  const isSelected = ({ uuid }: ContactOption) => selected.some(member => member.uuid === uuid);
  // Compares by `uuid`, so two people of the same name are kept apart. Since `??` passes over null
  // and undefined only, an empty `keyWord` is reported too, and that is what `ContactPicker` hands
  // down when the popup has none.
  const toggle = (person: ContactOption) =>
    report(
      isSelected(person) ? selected.filter(({ uuid }) => uuid !== person.uuid) : [...selected, person],
      keyWord ?? searchTerm,
      false,
    );
  const offered = [...customizeOptions, ...fetchedOptions];
  // A phone's keyboard puts a blank behind a word that it suggests.
  const typed = searchTerm.trim();
  // Includes the selected people because those given at the start aren't on offer until the fetch
  // ends; without them, typing such a name would create a second person.
  const all = [...offered, ...selected];
  // An exact, case-sensitive match with the trimmed text; the first person of that name wins.
  const known = all.find(({ name }) => name === typed);
  // Blank text does nothing. A known name is toggled, so entering the name of somebody already
  // selected takes him out. Any other name becomes a new person who is offered and selected at
  // once.
  const add = () => {
    if (!typed) return;
    if (known) {
      toggle(known);
      return;
    }
    // One fresh id serves as both `uuid` and `id`, as the contacts are told apart by `uuid`.
    const uuid = crypto.randomUUID();
    const person = { uuid, id: uuid, name: typed };
    setCustomizeOptions([...customizeOptions, person]);
    report([...selected, person], null, true);
  };
  // Empty text is contained in every name, so an empty field shows everybody on offer.
  const shown = offered.filter(({ name }) => name.includes(typed));
  const field = usePickerField({
    ...props,
    text: searchTerm,
    given: keyWord,
    all,
    named: known,
    nameOf: ({ name }) => name,
    isPicked: isSelected,
    pick: toggle,
    add,
  });

  // The list knows only the people shown, so the ids that it reports would lack those hidden by
  // the search; `toggle` works from the full selection instead. The ids of the shown people that
  // are selected go back in, which keeps the list's own state in step. A person without a picture
  // gets the first character of the name, split by code point so that a surrogate pair stays
  // whole.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears the keys of what is in it.
    <div className={form.form} onKeyDown={walkOptions}>
      <TextField
        ref={field}
        className={form.input}
        value={searchTerm}
        placeholder={t('select or add contact')}
        aria-label={t('select or add contact')}
        onChange={setSearchTerm}
        onEnter={add}
      />
      {typed && !known && (
        // Enter in the field does the same, and the button would go with the focus on it.
        <button type="button" tabIndex={-1} className={classes.type} onClick={add}>
          {t('add contact')}: {typed}
        </button>
      )}
      {(shown.length > 0 || !searchTerm) && <p className={classes.legend}>{t('select or input contact')}</p>}
      {shown.length > 0 && (
        <OptionSelect
          className={classes.list}
          label={t('select or input contact')}
          mode={MODE.MULTIPLE}
          defaultSelected={shown.filter(isSelected).map(({ uuid }) => String(uuid))}
          onSelected={(_ids, { value }) => toggle(value as ContactOption)}
        >
          {shown.map(person => (
            <Option
              key={String(person.uuid)}
              id={String(person.uuid)}
              value={person}
              className={classes.option}
            >
              {person.avatar ? (
                <img className={classes.avatar} src={person.avatar} alt="" />
              ) : (
                <span className={classes.avatar} aria-hidden="true">
                  {[...person.name][0]}
                </span>
              )}
              <span>{person.name}</span>
              {person.email && <span className={classes.muted}>{person.email}</span>}
            </Option>
          ))}
        </OptionSelect>
      )}
      {!shown.length && !searchTerm && <p className={classes.muted}>{t(messages[networkState])}</p>}
    </div>
  );
}

function ContactPicker({ popup }: { popup: ContactRecord }) {
  const { defaultSelected, keyWord = '', onChange } = popup;
  const close = () => {
    dispatchToStore(closeContact(popup.id));
  };
  const { onFinish, leavings } = useTakenForm(close);
  return (
    <PositionedPopup {...popup} label={t('select or input contact')} {...leavings}>
      <ContactForm
        defaultSelected={defaultSelected}
        keyWord={keyWord}
        onChange={onChange}
        takesFocus
        onFinish={onFinish}
      />
    </PositionedPopup>
  );
}

/**
 * Stands outside the component so that every render passes the same function.
 */
const popupsIn = (state: StoreState) => state.contact.popups;

export function ContactPopupContainer() {
  const popups = Object.values(useStoreValue(popupsIn)) as PopupEntry<ContactRecord>[];
  return (
    <div>
      {popups.map(popup => (
        <ContactPicker key={popup.id} popup={popup} />
      ))}
    </div>
  );
}
