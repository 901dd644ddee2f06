/** Selects the sample province if the player has not chosen a folder: node useSample.mjs FOLDER */

import path from 'node:path';
import { applicationData } from '../runtime/browser/places';
import { ConfigFile } from './config';
import { storageRootOf } from './storageRoot';

const file = new ConfigFile(storageRootOf(applicationData(), process.env));
const { kelth2Path, kelth2InGame } = file.load();
const sample = process.argv[2];
if (sample && !kelth2Path && kelth2InGame !== true) file.saveKelth2Path(path.resolve(sample));
