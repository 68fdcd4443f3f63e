import { base64Decode, base64Encode, BinaryReader, BinaryWriter, WireType } from '@bufbuild/protobuf/wire'
import { isRecord } from '../../../model/equality.ts'
import {
  enumFromJSON,
  enumToJSON,
  type Enumeration,
  type Field,
  type FieldKind,
  type Fields,
  type Message,
  type MessageCodec,
  type ScalarKind,
  type UnknownFields,
} from './fields.ts'

type Values = Record<string, unknown> & UnknownFields

/** How one value of a kind travels. */
interface Form<T = unknown> {
  wireType: WireType
  /** Undefined for messages, which are absent instead. */
  zero: T | undefined
  read(reader: BinaryReader): T
  write(writer: BinaryWriter, value: T): unknown
  fromJSON(json: unknown): T
  toJSON(value: T): unknown
  fromPartial?(draft: T): T
}

function safeInteger(value: bigint | string): number {
  const number = Number(value)
  if (number > Number.MAX_SAFE_INTEGER) throw new Error('Value is larger than Number.MAX_SAFE_INTEGER')
  if (number < Number.MIN_SAFE_INTEGER) throw new Error('Value is smaller than Number.MIN_SAFE_INTEGER')
  return number
}

const asItIs = <T>(value: T) => value
const numeric = (wireType: WireType, read: Form<number>['read'], write: Form<number>['write']): Form<number> => ({
  wireType,
  zero: 0,
  read,
  write,
  fromJSON: (json) => Number(json) || 0,
  toJSON: wireType === WireType.Varint ? Math.round : asItIs,
})
const scalars: Record<ScalarKind, Form> = {
  string: {
    wireType: WireType.LengthDelimited,
    zero: '',
    read: (reader) => reader.string(),
    write: (writer, value: string) => writer.string(value),
    fromJSON: String,
    toJSON: asItIs,
  },
  bytes: {
    wireType: WireType.LengthDelimited,
    zero: new Uint8Array(),
    read: (reader) => new Uint8Array(reader.bytes()),
    write: (writer, value: Uint8Array) => writer.bytes(value),
    fromJSON: (json) => base64Decode(String(json)),
    toJSON: (value: Uint8Array) => base64Encode(value),
  },
  bool: {
    wireType: WireType.Varint,
    zero: false,
    read: (reader) => reader.bool(),
    write: (writer, value: boolean) => writer.bool(value),
    fromJSON: Boolean,
    toJSON: asItIs,
  },
  double: numeric(
    WireType.Bit64,
    (reader) => reader.double(),
    (writer, value) => writer.double(value),
  ),
  float: numeric(
    WireType.Bit32,
    (reader) => reader.float(),
    (writer, value) => writer.float(value),
  ),
  int32: numeric(
    WireType.Varint,
    (reader) => reader.int32(),
    (writer, value) => writer.int32(value | 0),
  ),
  uint32: numeric(
    WireType.Varint,
    (reader) => reader.uint32(),
    (writer, value) => writer.uint32(value >>> 0),
  ),
  int64: numeric(
    WireType.Varint,
    (reader) => safeInteger(reader.int64()),
    (writer, value) => writer.int64(Math.round(value)),
  ),
}

function formOf(kind: FieldKind): Form {
  if (typeof kind === 'string') return scalars[kind]
  if (!('decode' in kind)) {
    const members = kind as Enumeration
    const fromJSON = (json: unknown) => enumFromJSON(members, json)
    return { ...scalars.int32, fromJSON, toJSON: (value: number) => enumToJSON(members, value) }
  }
  const codec = kind as unknown as MessageCodec<object>
  return {
    wireType: WireType.LengthDelimited,
    zero: undefined,
    read: (reader) => codec.decode(reader.bytes()),
    write: (writer, value: object) => codec.encode(value, writer.fork()).join(),
    fromJSON: (json) => codec.fromJSON(json),
    toJSON: (value: object) => codec.toJSON(value),
    fromPartial: (draft: object) => codec.fromPartial(draft),
  }
}

function describeField(name: string, [number, kind, options = {}]: Field) {
  const form = formOf(kind)
  return {
    ...options,
    name,
    form,
    schemaName: options.schemaName ?? name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
    tag: number * 8 + form.wireType,
    zero: options.optional ? undefined : form.zero,
  }
}
type Column = ReturnType<typeof describeField>

function isAtDefault({ zero }: Column, value: unknown): boolean {
  if (value === undefined || value === zero) return true
  return (value instanceof Uint8Array || Array.isArray(value)) && value.length === 0
}

/** A message with the values that `given` knows, and defaults for the rest. */
function assemble(columns: Column[], given: (column: Column) => unknown): Values {
  const values: Values = {}
  for (const column of columns) {
    const value = given(column) ?? (column.repeated ? [] : column.zero)
    if (value !== undefined) values[column.name] = value
  }
  return values
}

function convert(column: Column, value: unknown, one: (value: unknown) => unknown): unknown {
  if (column.repeated) return Array.isArray(value) ? value.map(one) : undefined
  return value === undefined || value === null ? undefined : one(value)
}

function encode(columns: Column[], values: Values, writer: BinaryWriter): BinaryWriter {
  for (const column of columns) {
    const value = values[column.name]
    if (!column.alwaysWritten && isAtDefault(column, value)) continue
    for (const one of column.repeated ? (value as unknown[]) : [value])
      column.form.write(writer.uint32(column.tag), one)
  }
  for (const field of values.unknownFields ?? []) writer.raw(field)
  return writer
}

function decodeInto(values: Values, byTag: Map<number, Column>, reader: BinaryReader, end: number): Values {
  while (reader.pos < end) {
    const tag = reader.uint32()
    const column = byTag.get(tag)
    if (column?.repeated) (values[column.name] as unknown[]).push(column.form.read(reader))
    else if (column) values[column.name] = column.form.read(reader)
    else if (tag === 0 || (tag & 7) === WireType.EndGroup) break
    else {
      const field = new BinaryWriter().uint32(tag).raw(reader.skip(tag & 7, tag >>> 3))
      values.unknownFields ??= []
      values.unknownFields.push(field.finish())
    }
  }
  return values
}

function fromJSON(columns: Column[], json: unknown): Values {
  const given = isRecord(json) ? json : {}
  return assemble(columns, (column) => {
    const from = (key: string) => convert(column, given[key], (one) => column.form.fromJSON(one))
    return from(column.name) ?? from(column.schemaName)
  })
}

function toJSON(columns: Column[], values: Values): Record<string, unknown> {
  const set = columns.filter((column) => !isAtDefault(column, values[column.name]))
  return Object.fromEntries(
    set.map((column) => [column.name, convert(column, values[column.name], (one) => column.form.toJSON(one))]),
  )
}

function fromPartial(columns: Column[], draft: Values): Values {
  const values = assemble(columns, (column) =>
    convert(column, draft[column.name], (one) => column.form.fromPartial?.(one) ?? one),
  )
  return draft.unknownFields ? { ...values, unknownFields: draft.unknownFields } : values
}

/** The codec of a Protocol Buffers message (proto3), made from its table. */
export function message<const Table extends Fields>(fields: Table): MessageCodec<Message<Table>> {
  const columns = Object.entries(fields).map(([name, field]) => describeField(name, field))
  const byTag = new Map(columns.map((column) => [column.tag, column]))
  const defaultInstance = () => assemble(columns, () => undefined)
  const codec: MessageCodec<Values> = {
    encode: (values, writer = new BinaryWriter()) => encode(columns, values, writer),
    decode(input, length) {
      const reader = input instanceof BinaryReader ? input : new BinaryReader(input)
      return decodeInto(defaultInstance(), byTag, reader, length === undefined ? reader.len : reader.pos + length)
    },
    fromJSON: (json) => fromJSON(columns, json),
    toJSON: (values) => toJSON(columns, values),
    create: (draft = {}) => fromPartial(columns, draft as Values),
    fromPartial: (draft) => fromPartial(columns, draft as Values),
    defaultInstance,
  }
  return codec as unknown as MessageCodec<Message<Table>>
}

/** A message that nothing here looks into: all of its fields are written back as they came. */
export const Carried = message({})
