import type { LauncherApp } from '../LauncherApp.ts'
import { AbstractService } from './AbstractService.ts'

/** Base class of services with a shared state. */
export abstract class StatefulService<State> extends AbstractService {
  readonly state: State

  constructor(app: LauncherApp, createState: () => State, initializer?: () => Promise<void>) {
    super(app, initializer)
    this.state = createState()
  }
}
