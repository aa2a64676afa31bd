import Mustache from 'mustache';

/** Finds names in the message's own data only, never what JavaScript adds to every value. */
class DataContext extends Mustache.Context {
  override push(view: unknown): DataContext {
    return new DataContext(view, this);
  }

  override lookup(name: string): unknown {
    if (name === '.') return this.view;
    const path = name.split('.');
    for (let context: Mustache.Context | undefined = this; context; context = context.parent) {
      let value: unknown = context.view;
      const found =
        typeof value === 'object' &&
        path.every(step => {
          if (value === null || value === undefined || !Object.hasOwn(Object(value), step)) return false;
          value = (value as Record<string, unknown>)[step];
          return true;
        });
      if (found) return value;
    }
    return undefined;
  }
}

// A template is rendered once for each message: keeping them parsed would only fill the memory.
const writer = Object.assign(new Mustache.Writer(), { templateCache: undefined });

/** Renders a Mustache template with values from JSON. */
export const renderContent = (template: string, variables: Record<string, unknown>): string =>
  writer.render(template, new DataContext(variables));

type Token = [kind: string, name: string, start: number, end: number, inside?: Token[] | string];

/** The names that the template's tags use, each once, in the order in which they stand. */
export function findMustacheVariables(template: string | undefined): string[] {
  const names = new Set<string>();
  const collect = (tokens: Token[]) => {
    for (const [kind, name, , , inside] of tokens) {
      if (['name', '&', '#', '^'].includes(kind)) names.add(name);
      if (Array.isArray(inside)) collect(inside);
    }
  };
  if (template) collect(writer.parse(template));
  return [...names];
}
