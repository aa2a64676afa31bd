/*
 * Keeps an ordered list of objects and sends a command to one of them. The receiver is looked up
 * afresh on each call, so the order of adding decides between two that support the same name.
 * Methods called by name go through tryToRun, which turns an absent element, an absent method or a
 * throw into undefined; the command methods then make that false or an empty string. The plain
 * loops have no such guard: a callback's throw ends them.
 */
import { removed } from '../../../common/host/redaction';
import { EditorLogger } from '../log/editorLog';

const log = new EditorLogger('dravo.PluginManager');

/** The command's name may be read by all; what comes with it may be a note's text. */
const argumentsText = ([name, ...values]: unknown[]) =>
  JSON.stringify([
    typeof name === 'string' ? name : removed,
    ...values.map(value => (value === undefined || typeof value === 'boolean' ? value : removed)),
  ]);

/** An ordered list of receivers: a command goes to the first that supports it. */
export class PluginManager<Member extends object = object> {
  elements: Member[] = [];

  add(element: Member): void {
    this.elements.push(element);
  }

  /**
   * A new array takes the old one's place, so a forEach already under way still runs over the
   * removed elements.
   */
  filterRemove(keeps: (element: Member) => boolean): void {
    this.elements = this.elements.filter(keeps);
  }

  clear(): void {
    this.elements = [];
  }

  forEach(callback?: (element: Member, index: number, list: Member[]) => void): void {
    if (callback) this.elements.forEach(callback);
  }

  forEachRight(callback?: (element: Member, index: number, list: Member[]) => void): void {
    if (callback)
      for (let i = this.elements.length - 1; i >= 0; i--) callback(this.elements[i], i, this.elements);
  }

  /**
   * Only a strict true counts. A truthy value, or the undefined left by a throw, passes the turn
   * to the next element.
   */
  firstToReturnTrue(method: string, args: unknown[]): Member | undefined {
    return this.elements.find(element => this.tryToRun(element, method, args) === true);
  }

  firstSupportedCommand(name: string): Member | undefined {
    return this.firstToReturnTrue('isSupportedCommand', [name]);
  }

  isSupportedCommand(name: string): boolean {
    return this.firstSupportedCommand(name) !== undefined;
  }

  /**
   * The second method runs only if the first gave null or undefined; a false from
   * execCommandInternal stands.
   */
  execCommand(name: string, ...args: unknown[]): boolean {
    const element = this.firstSupportedCommand(name);
    if (!element) return false;
    const result = this.tryToRun(element, 'execCommandInternal', [name, ...args]);
    return Boolean(result ?? this.tryToRun(element, 'execCommand', [name, ...args]));
  }

  queryCommandEnabled(name: string, ...args: unknown[]): boolean {
    return Boolean(this.tryToRun(this.firstSupportedCommand(name), 'queryCommandEnabled', [name, ...args]));
  }

  /**
   * Values such as 0 and false come back unchanged.
   */
  queryCommandValue(name: string, ...args: unknown[]): unknown {
    return this.tryToRun(this.firstSupportedCommand(name), 'queryCommandValue', [name, ...args]) ?? '';
  }

  /** Never throws: one element's fault is no other's. */
  tryToRun(element: Member | undefined, method: string, args: unknown[]): unknown {
    if (!element) {
      log.warning(
        `No plugin element supplied to tryToRun: \n${JSON.stringify(method)}\n---\n${argumentsText(args)}`,
      );
      return;
    }
    const run: unknown = Reflect.get(element, method);
    if (typeof run !== 'function') return;
    try {
      // A promise is returned as it is, so its later rejection isn't caught here.
      return run.apply(element, args);
    } catch (error) {
      log.severe(`Error running ${method} with ${argumentsText(args)}. \nDetails:`, error);
    }
  }
}
