/*
 * Builds the output rules by which nodes and marks become note markup, and keeps one serializer
 * per schema in its cache.
 */
import type { DOMSerializer, Schema } from 'prosemirror-model';
import { MarkupSerializer, outputRules } from './MarkupSerializer';

/** Writes documents of either schema as elements of note markup. */
export class VqmlSerializer extends MarkupSerializer {
  static fromSchema(schema: Schema): VqmlSerializer {
    schema.cached.vqmlSerializer ??= new VqmlSerializer(
      VqmlSerializer.nodesFromSchema(schema),
      VqmlSerializer.marksFromSchema(schema),
    );
    return schema.cached.vqmlSerializer;
  }

  static nodesFromSchema(schema: Schema): DOMSerializer['nodes'] {
    return outputRules(schema.nodes, spec => spec.toVQML ?? spec.toDOM, true);
  }

  static marksFromSchema(schema: Schema): DOMSerializer['marks'] {
    return outputRules(schema.marks, spec => spec.toVQML ?? spec.toDOM);
  }
}
