import {
  OperationNodeTransformer,
  type KyselyPlugin,
  type PluginTransformQueryArgs,
  type PluginTransformResultArgs,
  type PrimitiveValueListNode,
  type ValueNode,
} from 'kysely'
import { metadataKinds } from '../metadataKinds.ts'

/** Columns of the resource index that contain JSON. Other texts may look like JSON: a pack can be called "[1]". */
const jsonColumns = new Set<string>([...metadataKinds, 'icons'])

const toText = (value: unknown) => (typeof value === 'object' && value !== null ? JSON.stringify(value) : value)

class JSONTransformer extends OperationNodeTransformer {
  protected override transformValue(node: ValueNode): ValueNode {
    return { ...node, value: toText(node.value) }
  }

  protected override transformPrimitiveValueList(node: PrimitiveValueListNode): PrimitiveValueListNode {
    return { ...node, values: node.values.map(toText) }
  }
}

/** Lets callers write and read the JSON columns of the resource index as records. */
export class JSONPlugin implements KyselyPlugin {
  readonly #transformer = new JSONTransformer()

  transformQuery({ node, queryId }: PluginTransformQueryArgs) {
    const isWrite = node.kind === 'InsertQueryNode' || node.kind === 'UpdateQueryNode'
    return isWrite ? this.#transformer.transformNode(node, queryId) : node
  }

  async transformResult({ result }: PluginTransformResultArgs) {
    for (const row of result.rows) {
      for (const column in row) if (typeof row[column] === 'string' && jsonColumns.has(column)) row[column] = parse(row[column])
    }
    return result
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
