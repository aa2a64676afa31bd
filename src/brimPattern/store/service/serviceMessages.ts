/*
 * Builds the protobuf descriptions at run time from the tables in `messageFields`, in place of
 * generated code. The tables become one file descriptor, and the registry made from it yields the
 * service and its messages by full name. `toObject` then walks such a description to turn a
 * decoded message into a plain object.
 */
import {
  create,
  createFileRegistry,
  type DescField,
  type DescMessage,
  type Message,
} from '@bufbuild/protobuf';
import { type ReflectMessage, reflect } from '@bufbuild/protobuf/reflect';
import {
  FileDescriptorProtoSchema,
  FieldDescriptorProto_Label as Label,
  FieldDescriptorProto_Type as Type,
} from '@bufbuild/protobuf/wkt';
import { messageFields, serviceMethods } from './messageFields';

const packageName = 'advancedtemplate';
/** Enumerations travel as their numbers, and only their numbers matter here. */
const scalars: Record<string, Type> = {
  int32: Type.INT32,
  enum: Type.INT32,
  int64: Type.INT64,
  string: Type.STRING,
  bool: Type.BOOL,
};

const messageType = Object.entries(messageFields).map(([name, fields]) => ({
  name,
  field: Object.entries(fields).map(([fieldName, [number, kind]]) => {
    // `int32[]` becomes a repeated INT32. `Banner[]` is no scalar, so it becomes a repeated
    // message of type `.advancedtemplate.Banner`.
    const isList = kind.endsWith('[]');
    const type = isList ? kind.slice(0, -2) : kind;
    return {
      name: fieldName,
      number,
      label: isList ? Label.REPEATED : Label.OPTIONAL,
      type: scalars[type] ?? Type.MESSAGE,
      typeName: scalars[type] ? '' : `.${packageName}.${type}`,
    };
  }),
}));

/**
 * The resolver finds nothing because the file declares no imports; its types refer to each other
 * within the package.
 */
const registry = createFileRegistry(
  create(FileDescriptorProtoSchema, {
    name: `${packageName}.proto`,
    package: packageName,
    syntax: 'proto3',
    messageType,
    service: [
      {
        name: 'AdvancedTemplateService',
        method: Object.entries(serviceMethods).map(([name, [input, output]]) => ({
          name,
          inputType: `.${packageName}.${input}`,
          outputType: `.${packageName}.${output}`,
        })),
      },
    ],
  }),
  () => undefined,
);

export const AdvancedTemplateService = registry.getService(`${packageName}.AdvancedTemplateService`)!;

export const messageOf = (name: keyof typeof messageFields): DescMessage =>
  registry.getMessage(`${packageName}.${name}`)!;

/**
 * 64-bit fields arrive as `bigint`, which `JSON.stringify` refuses. Beyond 2^53 the number loses
 * precision.
 */
const plain = (value: unknown): unknown => (typeof value === 'bigint' ? Number(value) : value);

/** A message as a plain object: lists are called "…List", large numbers become numbers. */
export function toObject(description: DescMessage, message: Message): object {
  const read = reflect(description, message);
  const written = (field: DescField, value: unknown) =>
    field.message ? toObject(field.message, (value as ReflectMessage).message) : plain(value);
  const object: Record<string, unknown> = {};
  // Going by the description drops fields that only the sender knows.
  for (const field of description.fields) {
    // An empty list still gives an empty array, so readers need no check. A message field that
    // isn't set is left out, whereas a scalar is there with its default.
    if (field.fieldKind === 'list')
      object[`${field.name}List`] = Array.from(read.get(field) as Iterable<unknown>, item =>
        written(field, item),
      );
    else if (field.fieldKind !== 'message' || read.isSet(field))
      object[field.name] = written(field, read.get(field));
  }
  return object;
}
