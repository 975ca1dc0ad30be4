import type { Instance } from '#shared/instances/Instance'
import { InstanceState, type InstanceEdit } from '#shared/state/InstanceState'

/**
 * The state of the instances, as pages use it. Every change replaces the list and the changed record, so that Vue does not have to
 * observe every field of every record.
 */
export class InstancesPageState extends InstanceState {
  override instanceAdd(instance: Instance) {
    super.instanceAdd(instance)
    this.instances = [...this.instances]
  }

  override instanceMove(move: { from: string; to: string }) {
    change(this, move.from, (copy) => copy.instanceMove(move))
  }

  override instanceEdit(edit: InstanceEdit) {
    change(this, edit.path, (copy) => copy.instanceEdit(edit))
  }
}

/** Changes a copy of a record and then puts it in the record's place, so that watchers of the list see the complete change. */
function change(state: InstanceState, path: string, mutate: (copy: InstanceState) => void) {
  const instance = state.all[path]
  if (!instance) return
  const copy = new InstanceState()
  copy.instanceAdd(structuredClone(instance))
  mutate(copy)
  const changed = copy.instances[0]!
  delete state.all[path]
  state.all[changed.path] = changed
  state.instances = state.instances.map((each) => (each === instance ? changed : each))
}
