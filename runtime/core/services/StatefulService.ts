import type { LauncherApp } from '../LauncherApp.ts'
import { AbstractService } from './AbstractService.ts'

/** The base of services that own a state which windows mirror. */
export abstract class StatefulService<State> extends AbstractService {
  readonly state: State

  constructor(app: LauncherApp, createState: () => State, initializer?: () => Promise<void>) {
    super(app, initializer)
    this.state = createState()
  }
}
