import type { Instance } from '#shared/instances/Instance'
import { InstanceState, type InstanceEdit } from '#shared/state/InstanceState'

/**
 * The instances as pages follow them. Every change replaces the list and the record that changes, so that nothing has to
 * observe each member of each record.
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

/** Changes a copy of a record before it takes the record's place: who hears of the new list finds everything in it. */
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
