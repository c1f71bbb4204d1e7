#pragma once

// What the log says when the scratch memory of a request is too small.
inline constexpr char kStage1NoMemory[] =
    "============================== >>>>>>>>>>>>>>>>>>   Zt7Stage1NoiseReduction()  ============================== "
    ">>>>>>>>>>>>>>>>>>  \n"
    "============================== >>>>>>>>>>>>>>>>>> Insufficient memory supplied ============================== "
    ">>>>>>>>>>>>>>>>>>  \n"
    "============================== >>>>>>>>>>>>>>>>>>            EXITING           ============================== "
    ">>>>>>>>>>>>>>>>>>  \n";
