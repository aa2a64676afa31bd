/*
 * Makes a new note from a web page, given by a local address or as saved files. `ClipPage` turns
 * either into a promised `PageSource`, and `clipToNote` takes it from there: it gets title and
 * markup by way of the frame, stores the pictures, writes the note's markup with their hashes,
 * then creates the note and opens it. What fails on the way to the created note is thrown up to
 * `ClipPage`, which shows the message.
 */
import { type FormEvent, useRef, useState } from 'react';
import type { HostContext, HostProgram, NoteResource } from '../program';
import styles from './clip.module.css';
import { clipInFrame, type PageSource } from './clipFrame';
import { noteMarkup, readClip, takeTitle } from './noteMarkup';
import { localPage, savedPage } from './pageSources';

/** Pages write "data:image/png;base64,undefined", too, where they have no picture. */
const readData = (address: string): Promise<Blob | undefined> =>
  fetch(address).then(
    answer => answer.blob(),
    () => undefined,
  );

/** Keeps the clip's pictures with the notes, as far as the host may read them. */
async function keepPictures(
  clip: HTMLElement,
  source: PageSource,
  host: HostContext,
): Promise<Map<string, NoteResource>> {
  // Keyed by `src` as the clip has it, so a picture that appears twice is stored once, and
  // `clipToNote` can find it by the same string.
  const kept = new Map<string, NoteResource>();
  for (const { src } of clip.querySelectorAll('img')) {
    if (!src || kept.has(src)) continue;
    const file = await (src.startsWith('data:image/') ? readData(src) : source.read(src));
    // Also skips what could not be read. Such a picture gets no entry, so `clipToNote` has no
    // media tag for it, but the clip goes on.
    if (!file?.type.startsWith('image/')) continue;
    // The match ends at the first character that isn't part of a word: 'image/svg+xml' gives
    // 'svg'. The number in the name counts kept pictures, so skipped ones leave no gap.
    const extension = /^image\/(\w+)/.exec(file.type)?.[1] ?? 'png';
    const name = `picture-${kept.size + 1}.${extension}`;
    kept.set(src, await host.addResource(new File([file], name, { type: file.type })));
  }
  return kept;
}

/** As wide as the page shows it: what has no width fills the note. */
function widthOf(image: HTMLImageElement): string {
  // The attribute goes before the style: without one, a style of '320.4px' gives 320. An attribute
  // such as '50%' becomes NaN, which fails the comparison below just as zero does, and no width is
  // written.
  const width = Math.round(Number(image.getAttribute('width') || Number.parseFloat(image.style.width)));
  return width > 0 ? ` width="${width}"` : '';
}

async function clipToNote(
  frame: HTMLIFrameElement,
  source: PageSource,
  wholePage: boolean,
  host: HostContext,
): Promise<void> {
  const { title, markup } = await clipInFrame(frame, source, wholePage);
  const clip = readClip(markup);
  // Blanks alone count as nothing, but a single picture is enough.
  if (!clip.textContent?.trim() && !clip.querySelector('img'))
    throw new Error('There is nothing on the page that can be clipped');
  const name = takeTitle(clip, title);
  // The pictures must be stored first, since the callback below needs their hashes at once and
  // cannot wait.
  const pictures = await keepPictures(clip, source, host);
  const vqml = noteMarkup(clip, image => {
    const resource = pictures.get(image.src);
    return resource && `<vq-media hash="${resource.hash}" type="${resource.mime}"${widthOf(image)}/>`;
  });
  // Keyed by hash, as the markup refers to them; two addresses that got the same hash share one
  // entry.
  const resources = Object.fromEntries([...pictures.values()].map(resource => [resource.hash, resource]));
  const note = await host.createNote({ title: name || 'Clipped page', vqml, resources });
  host.openNote(note.guid);
}

function ClipPage({ host }: { host: HostContext }) {
  const frame = useRef<HTMLIFrameElement>(null);
  const [state, setState] = useState<{ busy: boolean; problem?: string }>({ busy: false });
  const [wholePage, setWholePage] = useState(false);

  // Takes the promise, not the source, so that a page that can't be fetched ends in the same catch
  // as a failed clip. Setting `busy` alone also drops the problem of the last attempt.
  const clip = async (source: Promise<PageSource>) => {
    setState({ busy: true });
    try {
      await clipToNote(frame.current as HTMLIFrameElement, await source, wholePage, host);
      setState({ busy: false });
    } catch (error) {
      setState({ busy: false, problem: (error as Error).message });
    }
  };
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    clip(localPage(String(new FormData(event.currentTarget).get('address')).trim()));
  };

  return (
    <div className={styles.clip}>
      <form onSubmit={submit}>
        <label className={styles.address}>
          Address on this machine
          <input name="address" required placeholder="http://localhost:8080/" disabled={state.busy} />
        </label>
        <label className={styles.whole}>
          <input
            type="checkbox"
            checked={wholePage}
            onChange={event => setWholePage(event.currentTarget.checked)}
          />
          Whole page
        </label>
        <button type="submit" className="primary" disabled={state.busy}>
          Clip
        </button>
        <label className={styles.file}>
          or a saved page, with its files
          <input
            type="file"
            multiple
            disabled={state.busy}
            onChange={event => {
              const files = [...(event.currentTarget.files ?? [])];
              // Emptied so that choosing the same files again counts as a change. The files are
              // copied before, as this empties the input's own list.
              event.currentTarget.value = '';
              if (files.length > 0) clip(savedPage(files));
            }}
          />
        </label>
      </form>
      <p role="status" className={state.problem ? styles.problem : undefined}>
        {state.busy ? 'Clipping the page…' : state.problem}
      </p>
      <iframe ref={frame} title="Clipped page" sandbox="allow-scripts" hidden={!state.busy} />
    </div>
  );
}

/**
 * With a `View`, `ProgramFrame` draws that in place of a page. There are no host objects, so no
 * call reaches `onCall`.
 */
export const clip: HostProgram = {
  id: 'clip',
  name: 'Clip a page',
  showsNote: false,
  hostObjects: {},
  onCall: () => undefined,
  View: ClipPage,
};
