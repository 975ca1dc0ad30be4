import { startGroupService } from '../groupService.ts'

// Runs the stand-in for the groups' server in the virtual internet of `Homes`.
const { address } = await startGroupService('9.0.0.1', 8080)
console.log(address)
