/*
 * Draws the host around one editor page: the choices at the top, the shelf of notes, and a frame
 * that shows the open note in the chosen program. What needs a new page goes through one queue:
 * the present page saves and closes, the change is made, the list is read again, and a counter
 * that is the frame's key makes a new frame. The open page itself is kept in a ref that the frame
 * fills, while settings, notes and the open guid are state. At the start, what earlier tabs left
 * unsaved is recovered, with new tries until that and the list have both succeeded. Settings
 * outlast the page in local storage, the open note in the address's hash.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { localStore } from '../../src/common/storage/localStore';
import { commonIcons } from '../../src/common/ui/icons/commonIcons';
import { Icon } from '../../src/common/ui/icons/Icon';
import { askText } from '../programs/dialogs';
import { type HostProgram, type HostSettings, isMobile, type Note } from '../programs/program';
import { programs } from '../programs/programs';
import { goOnTypingAhead, keepTypedAhead, typeAhead } from '../programs/typedAhead';
import { BridgePanel } from './BridgePanel';
import { useDialog } from './HostDialog';
import { NoteSaver, reasonOf, retryDelay, type SaveEvents } from './NoteSaver';
import { notesClient } from './notesClient';
import { type OpenPage, ProgramFrame } from './ProgramFrame';
import { Shelf } from './Shelf';

type Device = 'phone' | 'tablet' | 'desktop';
interface Settings extends HostSettings {
  device: Device;
  program: string;
  panel: boolean;
}

/**
 * Measured once, when the module loads; a window that is resized later doesn't change it.
 */
const isNarrow = innerWidth <= 650;

/** On a phone it starts as the phone's app. */
const start: Settings = {
  client: isNarrow ? 'android' : 'web',
  locale: 'en',
  darkmode: matchMedia('(prefers-color-scheme: dark)').matches,
  device: isNarrow ? 'phone' : 'desktop',
  program: 'kordo',
  panel: innerWidth > 1000,
};

interface Trouble {
  text: string;
  /** It goes as soon as a try works. */
  isPassing: boolean;
}

/**
 * This very object is compared by identity in `refresh`, which takes the message away once the
 * list comes. A copy with the same text would stay.
 */
const unreachable: Trouble = {
  text: 'The notes can’t be reached. Is the server running? Trying again…',
  isPassing: true,
};

/**
 * What was stored goes over the defaults, so a setting that the store doesn't know yet still has a
 * value.
 */
const storedSettings = (): Settings => ({ ...start, ...(localStore.getJson('host settings') as object) });

/** The chosen program if it can show the note, else the first that can. */
function programFor(id: string, note: Note | undefined): HostProgram {
  // An id that no program has, as an old store may hold, leads to the first program.
  const chosen = programs.find(program => program.id === id) ?? programs[0];
  // A program without `opens` sets no condition on notes, so it stays whatever note is open.
  if (!chosen.opens || !note) return chosen;
  // The chosen one is asked first and so wins if it can. Programs without `opens` are passed over
  // here, and if none can show the note, the choice stands.
  return [chosen, ...programs].find(({ opens }) => opens?.(note)) ?? chosen;
}

function Choice<T extends string>(props: {
  name: string;
  value: T;
  options: readonly (readonly [value: T, label: string, isDisabled?: boolean])[];
  onChange: (value: T) => void;
}) {
  return (
    <label>
      {props.name}
      <select value={props.value} onChange={event => props.onChange(event.target.value as T)}>
        {props.options.map(([value, label, isDisabled]) => (
          <option key={value} value={value} disabled={isDisabled}>
            {label}
          </option>
        ))}
      </select>
    </label>
  );
}

export function App() {
  const [settings, setSettings] = useState(storedSettings);
  const [notes, setNotes] = useState<Note[]>();
  const [open, setOpen] = useState<string>();
  const [visit, setVisit] = useState(0);
  const [trouble, setTrouble] = useState<Trouble>();
  const [dialog, ask] = useDialog();
  // Filled by the frame when its page is open, and emptied once the page has closed; it is
  // undefined between the two.
  const page = useRef<OpenPage>(undefined);
  // The same object for as long as the app lives: the effect that recovers notes depends on it,
  // and would start again with a new one.
  const events = useMemo<SaveEvents>(
    () => ({
      // A note may be saved under another guid than it had. The saved one replaces its entry in
      // the list or is put first, and if the former guid was open, the new one is now.
      saved(saved, former) {
        setNotes((before = []) =>
          before.some(({ guid }) => guid === saved.guid)
            ? before.map(other => (other.guid === saved.guid ? saved : other))
            : [saved, ...before],
        );
        setOpen(guid => (guid === former ? saved.guid : guid));
      },
      // It stays in view while its writer types on.
      copied: text => setTrouble({ text, isPassing: false }),
      notSaved: text => setTrouble({ text, isPassing: true }),
      recovered: () => setTrouble(before => (before?.isPassing ? undefined : before)),
    }),
    [],
  );

  // If the list can't be had, this throws and leaves notes and message as they were; what to say
  // about it is up to the caller.
  const refresh = useCallback(async () => {
    const found = await notesClient.list();
    setNotes(found);
    setTrouble(before => (before === unreachable ? undefined : before));
    return found;
  }, []);

  /** Nobody but the user tries it again. */
  const refuse = useCallback(
    (error: unknown) => setTrouble({ text: `That didn’t work: ${reasonOf(error)}.`, isPassing: false }),
    [],
  );

  // The end of the queue: each change is hung on the one before.
  const changes = useRef<Promise<unknown>>(Promise.resolve());
  /**
   * A page saves before anything else, or itself anew, takes its place; while it can't, it stays. `prepare`
   * may make or change a note, and answer which one is to be shown. One change comes after the other.
   */
  const change = useCallback(
    (next: Partial<Settings>, prepare?: () => Promise<string | undefined>) => {
      const run = async () => {
        // A passing message stays until something has worked; one from an earlier change is out of
        // date now.
        setTrouble(before => (before?.isPassing ? before : undefined));
        if (page.current && !(await page.current.save())) return;
        try {
          // The list is asked for while the page is still open. If the server can't be reached, it
          // fails here, and the user keeps the page to write in.
          await refresh();
          await page.current?.close();
          page.current = undefined;
          try {
            const guid = await prepare?.();
            const found = await refresh();
            setSettings(before => ({ ...before, ...next }));
            // The note that `prepare` names comes first, then the one that was open, then the
            // first in the list. With a list that is empty, none is open.
            setOpen(before => (found.find(other => other.guid === (guid ?? before)) ?? found[0])?.guid);
          } finally {
            // The closed page holds no note any more, whatever came of the change.
            setVisit(count => count + 1);
          }
        } catch (error) {
          refuse(error);
        }
      };
      changes.current = changes.current.then(run);
      return changes.current;
    },
    [refresh, refuse],
  );

  useEffect(() => {
    /** Until the notes are there, and all that closed tabs have left is among them. */
    const start = async (isFirst: boolean) => {
      const changed = new Set<string>();
      const isWhole = await NoteSaver.recover({
        ...events,
        saved(note, former) {
          changed.add(former);
          events.saved(note, former);
        },
      });
      // When the list fails, the catch shows the message and gives undefined, so the steps for a
      // found list are left out and another try is planned.
      const found = await refresh().catch(() => setTrouble(unreachable));
      if (found) {
        // The note from the address, if it still exists, else the first. A note that has been
        // opened meanwhile keeps its place.
        const asked = found.find(({ guid }) => `#${guid}` === location.hash) ?? found[0];
        setOpen(guid => guid ?? asked?.guid);
      }
      // Its page shows what was there before.
      if (!isFirst && changed.has(location.hash.slice(1))) void change({});
      // Both have to succeed: an incomplete recovery is tried again even if the list is there. The
      // `false` tells the next round that it is not the first.
      if (!isWhole || !found) setTimeout(start, retryDelay, false);
    };
    void start(true);
  }, [refresh, events, change]);
  useEffect(() => {
    /** Who comes back to a window sees what was written in another one, and writes on from there. */
    const lookAgain = async () => {
      // The event comes for hiding as well as for showing, and only the latter matters. A page
      // that is up to date isn't disturbed.
      if (!document.hidden && (await page.current?.isOutdated())) void change({});
    };
    document.addEventListener('visibilitychange', lookAgain);
    return () => document.removeEventListener('visibilitychange', lookAgain);
  }, [change]);
  useEffect(() => {
    // Replacing the entry keeps the Back button free of one step for each note looked at.
    if (open) history.replaceState(null, '', `#${open}`);
  }, [open]);
  useEffect(() => {
    localStore.setItem('host settings', JSON.stringify(settings));
    document.documentElement.dataset.theme = settings.darkmode ? 'dark' : 'light';
  }, [settings]);

  const set = (next: Partial<Settings>) => setSettings(before => ({ ...before, ...next }));
  // A program that shows no note would hide the one just chosen, so it gives way to 'kordo'.
  const show = (prepare: () => Promise<string>) =>
    change(program.showsNote ? {} : { program: 'kordo' }, prepare);
  const openNote = (guid: string) => show(async () => guid);
  const isCreating = useRef(false);
  /** A second press comes before the first one's note is there. */
  const create = async (id?: string) => {
    if (isCreating.current) {
      goOnTypingAhead();
      return;
    }
    isCreating.current = true;
    const { newNote = {} } = programs.find(candidate => candidate.id === id) ?? {};
    typeAhead();
    // It stays undefined if the open page couldn't be saved or the note couldn't be made. `change`
    // reports such errors itself, so the missing guid is how this function learns of it.
    let guid: string | undefined;
    // Where one can write: the links of a note take no text.
    await change(program.opens ? {} : { program: 'kordo' }, async () => {
      ({ guid } = await notesClient.create(newNote));
      return guid;
    });
    if (!guid) keepTypedAhead();
    isCreating.current = false;
  };
  /** The open page goes on as it is when a note changes that it doesn't show. */
  const changeNote = async (guid: string, update: () => Promise<unknown>) => {
    // When the open page is concerned, the update waits its turn in the queue, after the page has
    // saved and closed. `void` drops its result, which `change` would otherwise take for the guid
    // to show.
    if (guid === open || program.showsOthers) return change({}, async () => void (await update()));
    await update().then(refresh).catch(refuse);
  };
  const rename = async ({ guid, title }: Note) => {
    const name = await askText(ask, 'Rename the note', 'Title', title);
    if (name === undefined) return;
    // An open page renames its note itself, so it needn't be closed and loaded again for a title.
    if (guid === open && page.current && !program.showsOthers) page.current.rename(name);
    else await changeNote(guid, () => notesClient.update(guid, { title: name }));
  };
  const remove = async ({ guid, title }: Note) => {
    const titleText = `Delete “${title || 'Untitled'}”?`;
    const { result } = await ask('showConfirmAlert', { titleText, confirmText: 'Delete' });
    // If this was the open note, its guid is no longer in the list afterwards, and `change` opens
    // the first one left.
    if (result === 'confirmed') await changeNote(guid, () => notesClient.remove(guid));
  };

  const { client, locale, darkmode, device, panel } = settings;
  const note = notes?.find(({ guid }) => guid === open);
  // The program in use may differ from the one in the settings, which keep the user's choice for
  // notes it can show.
  const program = programFor(settings.program, note);
  /** A phone's page comes with a phone's size. */
  const chooseDevice = (value: Device) => {
    const isHandheld = value !== 'desktop';
    // Between phone and tablet only the size changes and the page goes on. From desktop to phone
    // the client has to become 'android', and that takes a new page.
    if (isHandheld === isMobile(settings)) set({ device: value });
    else void change({ device: value, client: isHandheld ? 'android' : 'web' });
  };
  const chooseDarkmode = (isDark: boolean) => {
    // A page that can change its colours in place does so and goes on. If it can't, or none is
    // open, a new one is made with the setting.
    if (page.current?.setDarkmode(isDark)) set({ darkmode: isDark });
    else void change({ darkmode: isDark });
  };
  return (
    <>
      <header>
        <h1>Corvanta</h1>
        <Choice
          name="Program"
          value={program.id}
          options={programs.map(
            ({ id, name, opens }) => [id, name, Boolean(note && opens && !opens(note))] as const,
          )}
          onChange={id => change({ program: id })}
        />
        <Choice
          name="Size"
          value={device}
          options={[
            ['phone', 'Phone'],
            ['tablet', 'Tablet'],
            ['desktop', 'Desktop'],
          ]}
          onChange={chooseDevice}
        />
        <Choice
          name="Client"
          value={client}
          options={(['android', 'ios', 'mac', 'win', 'web'] as const).map(id => [id, id] as const)}
          onChange={value => change({ client: value })}
        />
        <Choice
          name="Language"
          value={locale}
          options={[
            ['en', 'English'],
            ['zh_CN', '简体中文'],
            ['zh_TW', '繁體中文'],
          ]}
          onChange={value => change({ locale: value })}
        />
        <label>
          <input
            type="checkbox"
            checked={darkmode}
            onChange={event => chooseDarkmode(event.target.checked)}
          />
          Dark
        </label>
        <label>
          <input type="checkbox" checked={panel} onChange={event => set({ panel: event.target.checked })} />
          Bridge
        </label>
      </header>
      {trouble && (
        <p className="trouble" role="alert">
          {trouble.text}
        </p>
      )}
      <main>
        <Shelf
          notes={notes ?? []}
          open={open}
          onOpen={openNote}
          onCreate={create}
          onRename={rename}
          onDelete={remove}
        />
        {notes && !note && program.showsNote && (
          <div className="stage empty">
            <Icon icon={commonIcons.pencil} size={48} />
            <h2>No notes yet</h2>
            <button type="button" className="primary" onClick={() => create()}>
              Write the first one
            </button>
          </div>
        )}
        {(note || !program.showsNote) && (
          <ProgramFrame
            key={visit}
            program={program}
            settings={settings}
            device={device}
            note={note}
            events={events}
            openNote={openNote}
            onOpen={opened => {
              page.current = opened;
            }}
          />
        )}
        {panel && <BridgePanel />}
      </main>
      {dialog}
    </>
  );
}
