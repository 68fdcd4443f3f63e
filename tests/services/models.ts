import { BinaryWriter, WireType } from '@bufbuild/protobuf/wire'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

type Field = [number, number | string | Uint8Array]
function message(...fields: Field[]): Uint8Array {
  const writer = new BinaryWriter()
  for (const [number, value] of fields)
    if (typeof value === 'number') writer.tag(number, WireType.Varint).int64(value)
    else writer.tag(number, WireType.LengthDelimited).bytes(typeof value === 'string' ? Buffer.from(value) : value)
  return writer.finish()
}
const each = (number: number, values: Field[1][]) => values.map((value): Field => [number, value])
const floats = (name: string) => message([1, name], [2, message([1, message([1, 1])])])
const constant = (name: string, shape: number[], values: number[]) =>
  message(...each(1, shape), [2, 1], [8, name], [9, new Uint8Array(Float32Array.from(values).buffer)])
/** "Conv a b > c", with lists of whole numbers as its attributes. */
function node(text: string, lists: Record<string, number[]> = {}): Uint8Array {
  const [type = '', ...names] = text.split(' ')
  const attributes = Object.entries(lists).map(([name, values]) => message([1, name], ...each(8, values), [20, 7]))
  return message(...each(1, names.slice(0, -2)), [2, names.at(-1)!], [4, type], ...each(5, attributes))
}
function model(inputs: string[], outputs: string[], nodes: Uint8Array[], constants: Uint8Array[] = []): Uint8Array {
  const graph = message(
    ...each(1, nodes),
    [2, 'graph'],
    ...each(5, constants),
    ...each(11, inputs.map(floats)),
    ...each(12, outputs.map(floats)),
  )
  return message([1, 8], [7, graph], [8, message([2, 13])])
}

const redness = constant('w', [1, 3, 1, 1], [20, -20, 0])
/** Red is the object. The decoder finds it only for a first point that lies further right than down. */
const models = {
  RMBG_FP16: model(
    ['input'],
    ['output'],
    [node('Conv input w b > sum'), node('Sigmoid sum > output')],
    [redness, constant('b', [1], [-10])],
  ),
  VITMATTE_SMALL: model(
    ['pixel_values'],
    ['alphas'],
    [node('Conv pixel_values w > alphas')],
    [constant('w', [1, 4, 1, 1], [0, 0, 0, 1])],
  ),
  SAM2_ENCODER: model(
    ['image'],
    ['high_res_feats_0', 'image_embed'],
    [
      node('Neg image > high_res_feats_0'),
      node('AveragePool image > image_embed', { kernel_shape: [4, 4], strides: [4, 4] }),
    ],
  ),
  SAM2_DECODER: model(
    ['image_embeddings', 'high_res_feats_0', 'point_coords'],
    ['masks'],
    [
      node('Conv image_embeddings w > red'),
      node('MatMul point_coords across > lean'),
      node('ReduceMax lean > most'),
      node('Min red most > masks'),
    ],
    [redness, constant('across', [2, 1], [1, -1])],
  ),
}

/** Tiny networks with the real ones' inputs and outputs, and the settings that lead the host to them. */
export async function startModelServer() {
  const asked: string[] = []
  const server = createServer(({ url = '' }, response) => {
    asked.push(url)
    response.end(models[url.slice(1) as keyof typeof models])
  })
  await once(server.listen(0, '127.0.0.1').unref(), 'listening')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const env = Object.fromEntries(
    Object.entries(models).map(([name, { length }]) => [`HESK_MODEL_${name}`, `${address}/${name} ${length}`]),
  )
  return { env, asked }
}
