import type { JavaRecord } from '../java/JavaRecord.ts'
import type { JavaState } from '../state/JavaState.ts'
import type { SharedState } from '../state/StateClass.ts'
import type { JavaVersion } from '../versions/ResolvedVersion.ts'

/** Whether a Java executable can be run. */
export enum JavaPathState {
  Valid = 0,
  Missing = 1,
  NoPermission = 2,
}

/** Finds, probes and installs Java runtimes. */
export interface JavaServiceMethods {
  getJavaState(): Promise<SharedState<JavaState>>
  /** The runtime for installers, which run with any Java but with 8 most surely. */
  getPreferredJava(): Promise<JavaRecord | undefined>
  /**
   * Installs a runtime and answers with its record.
   * @param forceZulu whether to take a Zulu build even if there is an official one
   */
  installJava(target?: JavaVersion, forceZulu?: boolean): Promise<JavaRecord>
  validateJavaPath(path: string): Promise<JavaPathState>
  /** Runs an executable to learn its version, and adds it to the list. Answers with nothing when it is no working Java. */
  resolveJava(path: string): Promise<JavaRecord | undefined>
  /** @param force whether to search the whole machine even if runtimes are known */
  refreshLocalJava(force?: boolean): Promise<void>
  /** Forgets a runtime. Its files stay. */
  removeJava(path: string): Promise<void>
}
