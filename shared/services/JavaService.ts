import type { JavaRecord } from '../java/JavaRecord.ts'
import type { JavaState } from '../state/JavaState.ts'
import type { SharedState } from '../state/StateClass.ts'
import type { JavaVersion } from '../versions/ResolvedVersion.ts'

export enum JavaPathState {
  Valid = 0,
  Missing = 1,
  NoPermission = 2,
}

export interface JavaServiceMethods {
  getJavaState(): Promise<SharedState<JavaState>>
  /** Returns the best Java runtime for installers of mod loaders: Java 8 if possible, as all of them work with it. */
  getPreferredJava(): Promise<JavaRecord | undefined>
  /**
   * Installs a Java runtime and returns its record.
   * @param forceZulu whether to install a Zulu build even if there is an official one
   */
  installJava(target?: JavaVersion, forceZulu?: boolean): Promise<JavaRecord>
  validateJavaPath(path: string): Promise<JavaPathState>
  /** Runs an executable to get its Java version, and adds it to the known runtimes. Returns undefined if it is no working Java. */
  resolveJava(path: string): Promise<JavaRecord | undefined>
  /**
   * Updates the list of known Java runtimes.
   * @param force whether to search the whole machine even if runtimes are known
   */
  refreshLocalJava(force?: boolean): Promise<void>
  /** Removes a Java runtime from the list of known ones, without deleting its files. */
  removeJava(path: string): Promise<void>
}
