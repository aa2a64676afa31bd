import { Component, createRef } from 'react';

export interface TextareaInfo {
  selection: {
    isFirstLine: boolean;
    isLastLine: boolean;
    value: string;
    /** Where it starts, counted from 1. */
    line: number;
    collapsed: boolean;
    rects: DOMRect[];
  };
  /** One for each line, in the text area's coordinates. */
  rects: DOMRect[];
  lineCount: number;
  value: string;
}

interface MirrorProps {
  /** Lays it over the text area, and makes its text wrap the same way. */
  className?: string;
  children: string;
}

interface MirrorState {
  info?: TextareaInfo;
  offset?: number;
}

const isSameLine = (a: DOMRect, b: DOMRect) => Math.abs(a.top - b.top) < Math.min(a.height, b.height) / 2;

function lineRects(text: Node, from: number, to: number, origin: DOMRect): DOMRect[] {
  const range = document.createRange();
  range.setStart(text, from);
  range.setEnd(text, to);
  const lines: DOMRect[] = [];
  const boxes = [...range.getClientRects()];
  // Where a row begins, WebKit puts an empty box ahead, at the end of the row above.
  const shown = boxes.some(({ width }) => width > 0)
    ? boxes.slice(boxes.findIndex(({ width }) => width > 0))
    : boxes;
  for (const { left, top, width, height } of shown) {
    const rect = new DOMRect(left - origin.left, top - origin.top, width, height);
    const line = lines.at(-1);
    if (line && isSameLine(line, rect)) line.width = Math.max(line.width, rect.right - line.left);
    else lines.push(rect);
  }
  return lines;
}

/** A copy of a text area's text, since only text in the document tells where its lines are. */
export class TextareaMirror extends Component<MirrorProps, MirrorState> {
  override state: MirrorState = {};
  private readonly text = createRef<HTMLSpanElement>();

  getInfo(textarea: HTMLTextAreaElement | null | undefined): TextareaInfo | undefined {
    const text = this.text.current?.firstChild;
    if (!textarea?.value || text?.nodeValue !== textarea.value) return;
    const { value, selectionStart: start, selectionEnd: end } = textarea;
    const measure = (from: number, to: number) => lineRects(text, from, to, textarea.getBoundingClientRect());
    const rects = measure(0, value.length);
    const lineCount = Math.max(rects.length, 1);
    const collapsed = start === end;
    const isAtEnd = start >= value.length;
    const beside = isAtEnd ? rects.slice(-1) : measure(start, value.length).slice(0, 1);
    const selected = collapsed
      ? beside.map(({ left, right, top, height }) => new DOMRect(isAtEnd ? right - 1 : left, top, 1, height))
      : measure(start, end);
    const line =
      Math.max(
        rects.findIndex(rect => selected[0] && isSameLine(rect, selected[0])),
        0,
      ) + 1;
    const selection = {
      isFirstLine: line === 1,
      isLastLine: line + selected.length === lineCount + 1,
      value: value.slice(start, end),
      line,
      collapsed,
      rects: selected,
    };
    return { selection, rects, lineCount, value };
  }

  /** Shows what it measures. */
  debug(textarea?: HTMLTextAreaElement | null, offset?: number): void {
    this.setState({ info: this.getInfo(textarea), offset });
  }

  override render() {
    const background = 'rgba(194, 0, 0, 0.1)';
    return (
      <div className={this.props.className} aria-hidden="true">
        <span ref={this.text}>{this.props.children}</span>
        {this.state.info?.selection.rects.map(({ left, top, width, height }) => (
          <div
            key={top}
            style={{ position: 'absolute', visibility: 'visible', left, top, width, height, background }}
          />
        ))}
      </div>
    );
  }
}
