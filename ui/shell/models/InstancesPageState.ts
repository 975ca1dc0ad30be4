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
    renew(this, move.from)
    super.instanceMove(move)
  }

  override instanceEdit(edit: InstanceEdit) {
    renew(this, edit.path)
    super.instanceEdit(edit)
  }
}

/** Puts a copy in the place of a record, ready to be changed. */
function renew(state: InstanceState, path: string) {
  const instance = state.all[path]
  if (!instance) return
  state.all[path] = structuredClone(instance)
  state.instances = state.instances.map((each) => (each === instance ? state.all[path] : each))
}
