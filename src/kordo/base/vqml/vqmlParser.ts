/*
 * Turns note markup into a ProseMirror document by rules drawn from the schema's own specs, with
 * one parser kept per schema.
 */
import type { Node, Schema } from 'prosemirror-model';
import { ListRepairingParser, orderedRules } from './ListRepairingParser';
import type { MarkupParseOptions } from './parser/ParseContext';

/** Reads note markup into a document of either schema. */
export class VqmlParser extends ListRepairingParser {
  static schemaRules(schema: Schema) {
    return orderedRules(schema, spec => spec.parseVQML ?? spec.parseDOM);
  }

  static fromSchema(schema: Schema): VqmlParser {
    schema.cached.vqmlParser ??= new VqmlParser(schema, VqmlParser.schemaRules(schema));
    return schema.cached.vqmlParser;
  }

  parse(dom: globalThis.Node, options: MarkupParseOptions = {}): Node {
    // Spaces in the markup are kept by default; an explicit false from the caller still wins over
    // this.
    return super.parse(dom, { ...options, preserveWhitespace: options.preserveWhitespace ?? true });
  }
}
