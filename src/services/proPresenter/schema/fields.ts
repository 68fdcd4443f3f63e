import type { BinaryReader, BinaryWriter } from '@bufbuild/protobuf/wire'

interface Scalars {
  string: string
  bytes: Uint8Array
  bool: boolean
  double: number
  float: number
  int32: number
  uint32: number
  int64: number
}
export type ScalarKind = keyof Scalars

/** Names and their numbers. A field of this kind also holds numbers that have no name. */
export type Enumeration = Readonly<Record<string, number>>

interface FieldOptions {
  repeated?: true
  /** Absent until it is set, and then written even when it is zero. */
  optional?: true
  alwaysWritten?: true
  /** The second key that JSON is read from, where that isn't the name in snake_case. */
  schemaName?: string
}
export type FieldKind = ScalarKind | Enumeration | AnyCodec
export type Field = readonly [number: number, kind: FieldKind, options?: FieldOptions]
/** In the order in which they are written. */
export type Fields = Readonly<Record<string, Field>>

export const repeated = { repeated: true } as const
export const optional = { optional: true } as const

export interface UnknownFields {
  /** Fields that the table doesn't name, each as it was read. They are written back. */
  unknownFields?: Uint8Array[]
}

export type Draft<M> = M extends Uint8Array | string | number | boolean
  ? M
  : M extends (infer Entry)[]
    ? Draft<Entry>[]
    : { [Name in keyof M]?: Draft<NonNullable<M[Name]>> | null | undefined }

export interface MessageCodec<M> {
  encode(message: M, writer?: BinaryWriter): BinaryWriter
  decode(input: Uint8Array | BinaryReader, length?: number): M
  fromJSON(json: unknown): M
  toJSON(message: M): Record<string, unknown>
  create(draft?: Draft<M>): M
  fromPartial(draft: Draft<M>): M
  defaultInstance(): M
}
export interface AnyCodec {
  defaultInstance(): object
}
export type MessageOf<Codec extends AnyCodec> = ReturnType<Codec['defaultInstance']>

type Single<Kind> = Kind extends ScalarKind ? Scalars[Kind] : Kind extends AnyCodec ? MessageOf<Kind> : number
type Value<F extends Field> = F[2] extends typeof repeated ? Single<F[1]>[] : Single<F[1]>
type MayBeAbsent<F extends Field> = F[2] extends typeof repeated
  ? false
  : F[2] extends typeof optional
    ? true
    : F[1] extends AnyCodec
      ? true
      : false
export type Message<Table extends Fields> = UnknownFields & {
  -readonly [Name in keyof Table as MayBeAbsent<Table[Name]> extends true ? never : Name]: Value<Table[Name]>
} & {
  -readonly [Name in keyof Table as MayBeAbsent<Table[Name]> extends true ? Name : never]?: Value<Table[Name]>
}

const UNRECOGNIZED = -1

/** Members in a list are numbered from 0. */
export function enumeration<const Name extends string>(members: readonly Name[] | Readonly<Record<Name, number>>) {
  const named = Array.isArray(members) ? Object.fromEntries(members.map((name, at) => [name, at])) : members
  return { ...named, UNRECOGNIZED } as Readonly<Record<Name | 'UNRECOGNIZED', number>>
}

export const enumFromJSON = (members: Enumeration, json: unknown): number =>
  Object.entries(members).find(([name, number]) => json === name || json === number)?.[1] ?? UNRECOGNIZED
export const enumToJSON = (members: Enumeration, number: number): string =>
  Object.keys(members).find((name) => members[name] === number) ?? 'UNRECOGNIZED'
