import type { LauncherApp } from '../LauncherApp.ts'
import { AbstractService } from './AbstractService.ts'

export abstract class StatefulService<State> extends AbstractService {
  readonly state: State

  constructor(app: LauncherApp, createState: () => State, initializer?: () => Promise<void>) {
    super(app, initializer)
    this.state = createState()
  }
}
